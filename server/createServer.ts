import fastify, { type FastifyError, type FastifyReply, type FastifyRequest } from 'fastify'
import { accounts } from './accounts'
import { bodies } from './bodies'
import { business } from './business'
import { callerTables } from './callers'
import { openDatabase, type Database, type Sql } from './database'
import { favourites } from './favourites'
import { focus, type Attention } from './focus'
import { home } from './home'
import { laterRooms } from './laterRooms'
import { locations } from './locations'
import { lostPassword } from './lostPassword'
import { pages } from './pages'
import { places } from './places'
import { providers } from './providers'
import { routes, type Route } from './route'
import { signals } from './signals'
import { stores } from './stores'
import { preferred, say, type TextKey } from './texts'
import { tokenTable } from './tokens'
import { trades } from './trades'
import { user } from './user'

export interface Options {
  /** The folder of the database, the pictures and the outbox. */
  data: string
  /** 0 takes any free one; without a port the server answers only what is handed to `app`. */
  port?: number
  /** The folder of the built application; without it the server answers the API alone. */
  pages?: string
  /** Where people reach this server, for the links in mails, when a proxy stands before it. */
  address?: string
  /** Where the map starts for everybody. */
  city?: string
  /** Offers a sign-in provider that believes everybody, to try that road. */
  demoProvider?: boolean
  /** How long an access token lives, and a refresh token after its last use. */
  accessSeconds?: number
  refreshSeconds?: number
  /** What it costs to try a password. */
  passwordCost?: number
  /** More rooms than the server's own. */
  rooms?: Room[]
}

/** What every room is given. Nothing of the server lives outside it, so several can run side by side. */
export interface House {
  route: Route
  db: Database
  /** Tables whose rows belong to a workspace and to a user. */
  tables: Sql[]
  /** What the rooms have for the attention list. */
  attention: Attention[]
  settings: Options & typeof defaults
}

/** A feature of the server: its records and its routes. */
export type Room = (house: House) => void

const defaults = { city: 'New York', accessSeconds: 3600, refreshSeconds: 90 * 24 * 3600, passwordCost: 2 ** 15 }

const ownRooms: Room[] = [
  accounts, lostPassword, providers, user, business,
  favourites, focus, home, places, stores, locations, signals, trades, laterRooms,
]

export async function createServer(options: Options) {
  const app = fastify({
    bodyLimit: 5_000_000,
    // The phone apps ask the same under the version that they know.
    rewriteUrl: ({ url }) => url!.replace(/^\/vostrand\/m\/[^/]+\//, '/vostrand/api/'),
    // What the proxy before this server adds to the headers counts, what the client wrote there does not.
    trustProxy: !!options.address && ((_address, hop) => hop === 0),
    // A name that comes twice counts once, so a value is always text.
    routerOptions: { querystringParser: (text) => Object.fromEntries(new URLSearchParams(text)) },
  })
  bodies(app)
  app.setErrorHandler(explain)

  const db = openDatabase(options.data)
  callerTables(db)
  tokenTable(db)
  const house: House = { route: routes(app, db), db, tables: [], attention: [], settings: { ...defaults, ...options } }
  for (const room of [...ownRooms, ...options.rooms ?? []]) room(house)
  if (options.pages) pages(app, options.pages)

  // An empty host means every address of the machine, with IPv6 or without.
  if (options.port === undefined) await app.ready()
  else await app.listen({ port: options.port, host: '' })
  const address = app.server.address()
  return {
    app,
    url: address && typeof address === 'object' ? `http://localhost:${address.port}` : '',
    async close() {
      await app.close()
      db.close()
    },
  }
}

const keys: Record<number, TextKey> = { 404: 'notFound', 413: 'tooLarge', 500: 'failed' }

/** What no room refused by itself: a body that cannot be read, or a fault of the server, which alone is logged; what stands
 *  in the query stays out of the log. */
function explain(failure: FastifyError, { method, url, headers }: FastifyRequest, reply: FastifyReply) {
  const status = failure.statusCode && failure.statusCode < 500 ? failure.statusCode : 500
  if (status === 500) console.error(`${method} ${url.split('?')[0]} failed:`, failure)
  return reply.code(status).send({ errorMsg: say(preferred(headers['accept-language']), keys[status] ?? 'unreadable') })
}
