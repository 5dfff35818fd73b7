import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { TeamRole } from '../model/accessRights'
import type { UserProfile } from '../model/user'
import { createServer } from './createServer'
import { sql } from './core/database'
import { emptyFolder } from './core/emptyFolder'
import type { Feature, Options, Server } from './core/server'
import { startRights } from './core/rights'

/** Starts a server with an empty data folder for one test. `api` sends a request and returns status, data and headers. */
export async function testServer({ data = emptyFolder(), features = [], ...options }:
  Partial<Options> & { features?: Feature[] } = {}) {
  let db!: Server['db']
  const server = await createServer({
    data, passwordCost: 1024, freeTime: Infinity, ...options, features: [...features, (server) => { db = server.db }],
  })
  onTestFinished(server.close)

  async function api(address: string, body?: unknown, headers: Record<string, string> = {}) {
    const [method, path] = address.split(' ')
    const answer = await server.app.inject({
      method: method as 'GET', url: path.startsWith('/') ? path : `/vostrand/${path === 'Token' ? '' : 'api/'}${path}`, headers,
      payload: body as object,
    })
    return { status: answer.statusCode, data: answer.body && /json/.test(String(answer.headers['content-type'])) ? answer.json() : answer.body, headers: answer.headers }
  }

  const form = (fields: Record<string, string>, headers = {}) =>
    api('POST Token', new URLSearchParams(fields).toString(), { 'content-type': 'application/x-www-form-urlencoded', ...headers })
  const signIn = (username: string, password = 'correct horse', headers = {}) =>
    form({ grant_type: 'password', client_id: 'bildora', username, email: 'null', password }, headers)

  /** Registers an account and signs in; the returned `api` sends requests in its name. */
  async function person(email: string, headers = {}) {
    await api('POST Account/Register', { Email: email, Password: 'correct horse', ConfirmPassword: 'correct horse' }, headers)
    const { data: info } = await signIn(email, undefined, headers)
    return {
      info,
      api: (address: string, body?: unknown, headers = {}) => api(address, body, { authorization: `Bearer ${info.access_token}`, ...headers }),
    }
  }
  type Person = Awaited<ReturnType<typeof person>>

  /** Makes a person a member of the owner's business, or changes their rights there. */
  function employ({ info: { userId } }: Person, owner: Person, rights: UserProfile = {}, role = TeamRole.Employee) {
    const { workspace } = db.get<{ workspace: number }>(sql`select workspace from user where id = ${owner.info.userId}`)!
    db.run(sql`insert or replace into colleague (workspace, user, role, profile)
      values (${workspace}, ${userId}, ${role}, ${{ ...startRights(TeamRole.Admin), ...rights }})`)
    db.run(sql`update user set workspace = ${workspace} where id = ${userId}`)
  }

  async function guest() {
    const { data: id } = await api('GET guest')
    const headers = { 'guest-auth': id }
    return { id, headers, api: (address: string, body?: unknown) => api(address, body, headers) }
  }

  const outbox = join(data, 'outbox')
  const mails = () => (existsSync(outbox) ? readdirSync(outbox).map((file) => readFileSync(join(outbox, file), 'utf8')) : [])
  return { ...server, db, api, form, signIn, person, employ, guest, mails }
}
