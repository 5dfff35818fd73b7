import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { createServer, type Options } from './createServer'

/** A server of its own with an empty folder, for one test. `ask` answers status and data, as the application would read them. */
export async function testHouse({ data = mkdtempSync(join(tmpdir(), 'bildora-')), ...options }: Partial<Options> = {}) {
  const server = await createServer({ data, passwordCost: 1024, ...options })
  onTestFinished(async () => {
    await server.close()
    rmSync(data, { recursive: true })
  })

  async function ask(address: string, body?: unknown, headers: Record<string, string> = {}) {
    const [method, path] = address.split(' ')
    const answer = await server.app.inject({
      method: method as 'GET', url: path.startsWith('/') ? path : `/vostrand/${path === 'Token' ? '' : 'api/'}${path}`, headers,
      payload: body as object,
    })
    return { status: answer.statusCode, data: answer.body && /json/.test(String(answer.headers['content-type'])) ? answer.json() : answer.body, headers: answer.headers }
  }

  const form = (fields: Record<string, string>, headers = {}) =>
    ask('POST Token', new URLSearchParams(fields).toString(), { 'content-type': 'application/x-www-form-urlencoded', ...headers })
  const signIn = (username: string, password = 'correct horse', headers = {}) =>
    form({ grant_type: 'password', client_id: 'bildora', username, email: 'null', password }, headers)

  /** Somebody with an account; what they ask is signed in. */
  async function person(email: string, headers = {}) {
    await ask('POST Account/Register', { Email: email, Password: 'correct horse', ConfirmPassword: 'correct horse' }, headers)
    const { data: info } = await signIn(email, undefined, headers)
    return {
      info,
      ask: (address: string, body?: unknown, headers = {}) => ask(address, body, { authorization: `Bearer ${info.access_token}`, ...headers }),
    }
  }
  async function guest() {
    const { data: id } = await ask('GET guest')
    const headers = { 'guest-auth': id }
    return { id, headers, ask: (address: string, body?: unknown) => ask(address, body, headers) }
  }

  const mails = () => readdirSync(join(data, 'outbox')).map((file) => readFileSync(join(data, 'outbox', file), 'utf8'))
  return { ...server, ask, form, signIn, person, guest, mails }
}
