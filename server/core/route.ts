import type { FastifyInstance, FastifyReply, FastifyRequest, HTTPMethods } from 'fastify'
import { isEditable, isVisible } from '../../model/accessRights'
import type { Section } from '../../model/user'
import { attempts, crowd } from './attempts'
import { callerOf, type Caller } from './callers'
import type { Database } from './database'
import { forbidden, Refusal } from './refusal'
import { requestKeys } from './requestKeys'
import { preferred, say, type Language } from './texts'

/**
 * Who may come in:
 * - public: nobody is asked who they are
 * - anyone: known callers and visitors alike; a record that is asked for guards itself
 * - user: every guest and account, in matters of their own
 * - account: only who has signed in
 * - owner: members read, the owner of the business changes
 * - a section: members by their right in it
 */
type Door = 'public' | 'anyone' | 'user' | 'account' | 'owner' | Section

export interface Ask {
  caller?: Caller
  /** Whom limits count: an account, else everybody of a network address. */
  who: string
  /** What the screen shows now; the user's settings may name another one. */
  language: Language
  params: Record<string, string>
  query: Record<string, string | undefined>
  body: unknown
  /** For what is not in the fields above: headers, network address. */
  request: FastifyRequest
}
export type MemberAsk = Ask & { caller: Caller }

type Handler<D extends Door> = (ask: D extends 'public' | 'anyone' ? Ask : MemberAsk, reply: FastifyReply) => unknown

export interface RouteOptions {
  /** The largest body in bytes, where 64 KB are too few. */
  bodyLimit?: number
}

/**
 * Adds an address of the API: route('GET clients', 'clients', ({ caller, query }) => ...). What the handler returns is the answer,
 * undefined an empty one; a Refusal that it throws is told to the caller.
 *
 * What a request reads and writes is one transaction: all of it is kept, or nothing, and hundreds of small reads cost little. A handler
 * that has to wait for something first returns the function that writes:
 *
 *   route('POST payment', 'invoices', async (ask) => {
 *     const charge = await provider.charge(ask.body)
 *     return () => payments.create(ask, charge)
 *   })
 *
 * A write with the query `requestKey` is done once: whoever repeats it gets the answer of the first time.
 */
export type Route = <D extends Door>(
  address: `${'GET' | 'POST' | 'PUT' | 'DELETE'} ${string}`, door: D, handler: Handler<D>, options?: RouteOptions) => void

export function routes(app: FastifyInstance, db: Database, freeTime?: number): Route {
  const once = requestKeys(db, freeTime)
  const guests = attempts()

  return (address, door, handler, options) => {
    const [method, path] = address.split(' ')
    app.route({
      method: method as HTTPMethods,
      // What other programs call stands at the root.
      url: path.startsWith('/') ? path : `/vostrand/${/^(Token|images)\b/.test(path) ? '' : 'api/'}${path}`,
      ...options,
      async handler(request, reply) {
        const { params, query, body, headers } = request
        // A page that a mail leads to goes on in the language of the mail.
        const language = preferred((query as Ask['query']).lang ?? headers['accept-language'])
        reply.header('Cache-Control', 'no-store')
        try {
          const caller = door === 'public' ? undefined : callerOf(db, headers, method === 'GET' ? undefined : () => guests.count(request.ip, crowd))
          if (!admits(door, method, caller)) return reply.send()
          // A page on its way to paper holds a place that others wait for, so it doesn't wait for all else that its user asks.
          const who = caller?.isPrinting ? `sheet ${caller.user}` : caller?.signedIn ? `account ${caller.user}` : request.ip
          const ask = { caller, who, language, params, query, body, request } as MemberAsk
          const requestKey = method === 'GET' ? undefined : ask.query.requestKey
          // Who else knows the key learns nothing by it.
          const key = requestKey && `${caller?.user} ${address} ${JSON.stringify(params)} ${requestKey}`
          const answer = await once(who, key, () => {
            // Whoever has gone while others had their turn reads nothing any more.
            if (method === 'GET' && reply.raw.destroyed) throw new Refusal(400, 'unreadable')
            if (typeof body === 'function') ask.body = body()
            return handler(ask, reply)
          })
          if (reply.sent || answer === reply) return reply
          return answer === undefined ? reply.send() : reply.type('application/json').send(JSON.stringify(answer))
        } catch (failure) {
          if (!(failure instanceof Refusal)) throw failure
          const errorMsg = say(language, failure.key, failure.value)
          return reply.code(failure.status).send({ errorMsg, ...(/^(Token|Account)/.test(path) && { error_description: errorMsg }), ...failure.more })
        }
      },
    })
  }
}

/** False for a visitor's background read, which finds nothing; whoever else may not come in is refused. */
function admits(door: Door, method: string, caller?: Caller) {
  if (door === 'public' || door === 'anyone') return true
  if (!caller && method === 'GET' && door !== 'account') return false
  if (!caller || (door === 'account' && !caller.signedIn)) throw new Refusal(401, 'signInAgain')
  if (door === 'user' || door === 'account') return true
  const allowed = door === 'owner'
    ? method === 'GET' || caller.isOwner
    : (method === 'GET' ? isVisible : isEditable)(caller.rights[door])
  if (!allowed) throw forbidden()
  return true
}
