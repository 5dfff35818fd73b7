import type { FastifyInstance, FastifyReply, FastifyRequest, HTTPMethods } from 'fastify'
import { isEditable, isVisible } from '../../model/accessRights'
import type { Section } from '../../model/user'
import { rateLimiter, perAddressLimit } from './rateLimiter'
import { callerOf, type Caller } from './callers'
import type { Database } from './database'
import { forbidden, HttpError } from './httpError'
import { requestKeys } from './requestKeys'
import { preferred, translate, type Language } from './texts'

/**
 * Who may call a route:
 * - public: everybody; the caller is not identified
 * - anyone: everybody; `caller` is undefined for visitors, and the handler checks who may see the record
 * - user: guests and accounts, for their own data
 * - account: only signed-in users
 * - owner: members may read, owners of the business may also change
 * - a section: members, by their right in this section
 */
type Access = 'public' | 'anyone' | 'user' | 'account' | 'owner' | Section

export interface RequestContext {
  caller?: Caller
  /** Key for rate limits and queues: the account or, without a sign-in, the network address. */
  who: string
  /** The language of the page that sends the request; the user's settings may name another one. */
  language: Language
  params: Record<string, string>
  query: Record<string, string | undefined>
  body: unknown
  /** The request itself, for what the other fields don't contain: headers, network address. */
  request: FastifyRequest
}
export type MemberContext = RequestContext & { caller: Caller }

type Handler<A extends Access> = (ctx: A extends 'public' | 'anyone' ? RequestContext : MemberContext, reply: FastifyReply) => unknown

export interface RouteOptions {
  /** Maximum size of the request body in bytes; 64 KB by default. */
  bodyLimit?: number
}

/**
 * Adds a route to the API: route('GET clients', 'clients', ({ caller, query }) => ...). The handler's return value is sent as JSON,
 * undefined as an empty response; a thrown HttpError is sent as an error message.
 *
 * Each handler runs in one transaction: either all of its changes are saved or none, and many small queries stay fast. A handler that has
 * to wait for something returns the function that writes:
 *
 *   route('POST payment', 'invoices', async (ctx) => {
 *     const charge = await provider.charge(ctx.body)
 *     return () => payments.create(ctx, charge)
 *   })
 *
 * A writing request with the query parameter `requestKey` runs only once: when it is repeated, it gets the response of the first time.
 */
export type Route = <A extends Access>(
  address: `${'GET' | 'POST' | 'PUT' | 'DELETE'} ${string}`, access: A, handler: Handler<A>, options?: RouteOptions) => void

export function routes(app: FastifyInstance, db: Database, freeTime?: number): Route {
  const once = requestKeys(db, freeTime)
  const guests = rateLimiter()

  return (address, access, handler, options) => {
    const [method, path] = address.split(' ')
    app.route({
      method: method as HTTPMethods,
      // Paths with a leading slash are for other programs, such as /calendar/:shareId, and get no prefix.
      url: path.startsWith('/') ? path : `/vostrand/${/^(Token|images)\b/.test(path) ? '' : 'api/'}${path}`,
      ...options,
      async handler(request, reply) {
        const { params, query, body, headers } = request
        // Links in mails contain `lang`, so that the page opens in the language of the mail.
        const language = preferred((query as RequestContext['query']).lang ?? headers['accept-language'])
        reply.header('Cache-Control', 'no-store')
        try {
          const caller = access === 'public' ? undefined : callerOf(db, headers, method === 'GET' ? undefined : () => guests.count(request.ip, perAddressLimit))
          if (!admits(access, method, caller)) return reply.send()
          // Pages that are being printed have their own queue: they block the printer for others, so they must not wait for the user's
          // requests.
          const who = caller?.isPrinting ? `sheet ${caller.user}` : caller?.signedIn ? `account ${caller.user}` : request.ip
          const ctx = { caller, who, language, params, query, body, request } as MemberContext
          const requestKey = method === 'GET' ? undefined : ctx.query.requestKey
          // Includes caller and route, so that nobody gets the response to somebody else's request by sending the same key.
          const key = requestKey && `${caller?.user} ${address} ${JSON.stringify(params)} ${requestKey}`
          const answer = await once(who, key, () => {
            // The client has closed the connection while the request waited for its turn.
            if (method === 'GET' && reply.raw.destroyed) throw new HttpError(400, 'unreadable')
            if (typeof body === 'function') ctx.body = body()
            return handler(ctx, reply)
          })
          if (reply.sent || answer === reply) return reply
          return answer === undefined ? reply.send() : reply.type('application/json').send(JSON.stringify(answer))
        } catch (failure) {
          if (!(failure instanceof HttpError)) throw failure
          const errorMsg = translate(language, failure.key, failure.value)
          return reply.code(failure.status).send({ errorMsg, ...(/^(Token|Account)/.test(path) && { error_description: errorMsg }), ...failure.more })
        }
      },
    })
  }
}

/**
 * Returns whether the caller may use the route, and refuses callers without the right. Only a visitor's GET returns false: it gets an empty
 * response, unless the route needs an account.
 */
function admits(access: Access, method: string, caller?: Caller) {
  if (access === 'public' || access === 'anyone') return true
  if (!caller && method === 'GET' && access !== 'account') return false
  if (!caller || (access === 'account' && !caller.signedIn)) throw new HttpError(401, 'signInAgain')
  if (access === 'user' || access === 'account') return true
  const allowed = access === 'owner'
    ? method === 'GET' || caller.isOwner
    : (method === 'GET' ? isVisible : isEditable)(caller.rights[access])
  if (!allowed) throw forbidden()
  return true
}
