// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { authPersistence } from '../device/authPersistence'
import { timeZone } from '../device/timeZone'
import { on } from '../events'
import { http, type ApiResponse, type Request } from './http'
import { freshPage } from '../pageState'
import { language } from '../texts/texts'
import { closeToast, toast } from '../dialogs/toasts'

type Reply = number | [status: number, data: unknown]
interface Sent { address: string, headers: Record<string, string>, body: unknown }

let sent: Sent[]
let reports: string[]
let prompts: unknown[]

/** Replaces the server. `answer` returns a status, or [status, data]; status 0 is a lost connection. */
function serve(answer: (path: string, sent: Sent) => Reply | Promise<Reply>) {
  vi.stubGlobal('fetch', async (address: string, { headers, body }: RequestInit) => {
    if (address.endsWith('errorreporting')) {
      reports.push(JSON.parse(String(body)).msg)
      return new Response()
    }
    const request = { address, headers: headers as Record<string, string>, body }
    sent.push(request)
    const [status, data] = [await answer(address.replace(/\/vostrand\/(api\/)?|\?.*/g, ''), request)].flat() as [number, unknown]
    if (!status) throw new TypeError('Failed to fetch')
    return new Response(data === undefined ? '' : JSON.stringify(data), { status })
  })
}

on('show-log-in', (request) => prompts.push(request))

beforeEach(() => {
  [sent, reports, prompts] = [[], [], []]
  localStorage.clear()
  authPersistence.forgetMemory()
  freshPage()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})

const failure = (request: Request) => http.send(request).then(() => { throw new Error('It should fail') }, (answer: ApiResponse) => answer)
const paths = () => sent.map(({ address }) => address.replace('/vostrand/', ''))

test('a request contains address, identity, language and body', async () => {
  serve(() => [200, { id: 7 }])
  language.value = 'fr'
  authPersistence.setGuestAuth('g1')
  expect(await http.get('client/7', { shareId: null, silent: false, from: new Date(0) })).toEqual({ id: 7 })
  authPersistence.setToken('t1')
  await http.delete('client/7', { reason: 'gone' })
  await http.post('Token', new URLSearchParams({ username: 'Zoé & co' }))

  expect(paths()).toEqual(['api/client/7?silent=false&from=1970-01-01T00%3A00%3A00.000Z', 'api/client/7', 'Token'])
  expect(sent[0].headers).toEqual({ 'Guest-Auth': 'g1', 'Time-Zone': timeZone(), 'Accept-Language': 'fr', 'ClientAppVersion': '1.702' })
  expect(sent[1]).toMatchObject({ headers: { 'Authorization': 'Bearer t1', 'Content-Type': 'application/json' }, body: '{"reason":"gone"}' })
  expect(sent[1].headers).not.toHaveProperty('Guest-Auth')
  expect(String(sent[2].body)).toBe('username=Zo%C3%A9+%26+co')
})

test('deleting a record that is already deleted counts as success', async () => {
  authPersistence.setToken('t1')
  serve((path) => (path === 'client/7' ? 404 : 403))
  expect(await http.delete('client/7')).toBeUndefined()
  await expect(http.delete('client/8')).rejects.toMatchObject({ status: 403 })
})

test('the phone apps use another address of the server', async () => {
  serve(() => 200)
  window.qv = { isApp: () => true, apiVersion: () => 'v2', getPersistence: () => null, setPersistence: () => {} }
  await http.get('client/7')
  await http.post('Token')
  delete window.qv
  expect(paths()).toEqual(['m/v2/client/7', 'Token'])
})

test('only entered data counts as a change by a guest, and is sent with a new guest id', async () => {
  serve((path) => (path === 'guest' ? [200, 'g1'] : 200))
  await Promise.all([http.get('client'), http.post('landing', {}), http.put('focus', {}), http.post('Account/Register', {})])
  expect(authPersistence.getGuestModifiedData()).toBeFalsy()
  await http.post('client', {})
  expect([authPersistence.getGuestModifiedData(), sent.at(-1)!.headers['Guest-Auth']]).toEqual([1, 'g1'])
})

test('an expired token is renewed once, and each request replayed once', async () => {
  Object.entries({ Token: 'old', RefreshToken: 'r1', UserId: '5' }).forEach(([key, value]) => authPersistence.setValue(key, value))
  serve(async (path, { headers }) => {
    if (path === 'Token') return [200, { access_token: 'new', refresh_token: 'r1' }]
    if (headers.Authorization === 'Bearer new') return [200, path]
    if (path === 'late') await new Promise((resolve) => setTimeout(resolve, 20))
    return 401
  })

  expect(await Promise.all(['a', 'b', 'late'].map((path) => http.get(path)))).toEqual(['a', 'b', 'late'])
  expect(paths().sort()).toEqual(['Token', 'api/a', 'api/a', 'api/b', 'api/b', 'api/late', 'api/late'])
  expect(authPersistence.getToken()).toBe('new')
  expect(prompts).toEqual([])
})

test('if the user has signed in again in another tab, this tab uses the new token', async () => {
  Object.entries({ Token: 'old', RefreshToken: 'revoked', UserName: 'ann' }).forEach(([key, value]) => authPersistence.setValue(key, value))
  const signIn = () => { localStorage['ls.Token'] = '"new"' }
  serve((path, { headers }) => {
    if (path !== 'Token') return headers.Authorization === 'Bearer new' ? [200, path] : 401
    signIn()
    return 400
  })
  signIn()
  expect(await http.get('a')).toBe('a')
  // Here the user signs in while this tab tries to renew its token.
  authPersistence.setToken('old')
  expect(await http.get('b')).toBe('b')
  expect([paths(), prompts]).toEqual([['api/a', 'api/a', 'api/b', 'Token', 'api/b'], []])

  // If another user signs in in the other tab, this tab must not use their token.
  authPersistence.setToken('old')
  Object.assign(localStorage, { 'ls.Token': '"new"', 'ls.UserName': '""' })
  expect((await failure({ url: 'a' })).status).toBe(401)
})

test.each<[string, Record<string, string>, renewal: number, path: string, requests: string[], prompt?: object]>([
  ['the renewed token is refused, too', { Token: 'old', RefreshToken: 'r1' }, 200, 'a', ['api/a', 'Token', 'api/a'], { auto: false }],
  ['the token cannot be renewed', { Token: 'old', RefreshToken: 'r1' }, 400, 'a', ['api/a', 'Token'], { auto: false }],
  ['there is no refresh token', { Token: 'old', Provider: 'Quarrow', Email: 'a@b.ca' }, 200, 'a', ['api/a'], { auto: false, email: 'a@b.ca' }],
  ['the account belongs to an external provider', { Token: 'old', Provider: 'Other' }, 200, 'a', ['api/a'], { auto: true, provider: 'Other' }],
  ['the request is part of the sign-in', { Token: 'old', RefreshToken: 'r1' }, 200, 'Account/UserInfo', ['api/Account/UserInfo']],
])('after a refused token, the user is asked to sign in if necessary: %s', async (_, stored, renewal, path, requests, prompt) => {
  for (const [key, value] of Object.entries(stored)) authPersistence.setValue(key, value)
  serve((asked) => (asked === 'Token' ? [renewal, { access_token: 'new', refresh_token: 'r1' }] : 401))
  const answer = await failure({ url: path })

  expect(answer.status).toBe(401)
  expect(paths()).toEqual(requests)
  expect(prompts).toEqual(prompt ? [expect.objectContaining(prompt)] : [])
  expect(JSON.stringify([answer, reports])).not.toMatch(/old|new|r1/)
})

test.each([['without a connection', 0, -1], ['while the server is out of order', 503, 503]])('a token renewal that fails %s does not ask the user to sign in', async (_, answer, status) => {
  authPersistence.setToken('old')
  authPersistence.setRefreshToken('r1')
  serve((path) => (path === 'Token' ? answer : 401))
  expect((await failure({ url: 'a' })).status).toBe(status)
  expect([prompts, toast.lostConnection]).toEqual([[], status === -1])
})

test('a user who signs out during a token renewal stays signed out', async () => {
  Object.entries({ Token: 'old', RefreshToken: 'r1', UserId: '5' }).forEach(([key, value]) => authPersistence.setValue(key, value))
  serve((path) => {
    if (path !== 'Token') return 401
    for (const key of ['Token', 'RefreshToken', 'UserId']) authPersistence.setValue(key, null)
    return [200, { access_token: 'new', refresh_token: 'r1' }]
  })
  expect((await failure({ url: 'a' })).status).toBe(401)
  expect([authPersistence.getToken(), paths(), prompts]).toEqual(['', ['api/a', 'Token'], []])
})

test('a lost connection is shown until the next response; other failures are not shown here', async () => {
  const abort = new AbortController()
  abort.abort()
  const seen: [number, boolean][] = []
  for (const [status, url, signal] of [[500, 'a'], [404, 'uploads/a'], [0, 'analytic'], [0, 'a', abort.signal], [404, 'a'], [0, 'a']] as const) {
    serve(() => status)
    toast.lostConnection = false
    seen.push([(await failure({ url, signal })).status, toast.lostConnection])
  }
  expect(seen).toEqual([[500, false], [404, false], [-1, false], [-1, false], [404, true], [-1, true]])
  serve(() => 200)
  await http.get('a')
  expect(toast.lostConnection).toBe(false)
  serve(() => [404, { errorMsg: 'It may have been deleted.' }])
  await failure({ url: 'a', method: 'PUT' })
  expect(toast.lostConnection).toBe(false)
})

test('a lost connection that the user has closed is shown again only after the connection was back', async () => {
  const shown: boolean[] = []
  for (const status of [0, 0, 200, 0]) {
    serve(() => status)
    await http.get('a').catch(() => {})
    shown.push(toast.lostConnection)
    closeToast()
  }
  expect(shown).toEqual([true, false, false, true])
})

test('timeouts and pages of other networks count as a lost connection, but not a slow response', async () => {
  vi.useFakeTimers()
  const answers: Record<string, (signal: AbortSignal) => Response | Promise<Response>> = {
    silent: (signal) => new Promise((_, fail) => signal.addEventListener('abort', fail)),
    slow: () => new Response(new ReadableStream({
      async start(line) {
        for (const part of ['[1,', '2,', '3]']) {
          await new Promise((resolve) => setTimeout(resolve, 40_000))
          line.enqueue(new TextEncoder().encode(part))
        }
        line.close()
      },
    })),
    hotel: () => new Response('<h1>Welcome to our hotel</h1>', { headers: { 'Content-Type': 'text/html' } }),
    proxy: () => new Response('<h1>Bad Gateway</h1>', { status: 502 }),
    blocked: () => new Response('<h1>Accept our terms first</h1>', { status: 403 }),
  }
  vi.stubGlobal('fetch', async (address: string, { signal }: { signal: AbortSignal }) => answers[address.split('/').at(-1)!](signal))
  const ended: unknown[] = []
  const note = (answer: ApiResponse) => ended.push(`${answer.config.url} ${JSON.stringify(answer.data)} ${answer.status}`)
  for (const request of [{ url: 'silent' }, { url: 'silent', patience: 300 }, { url: 'slow' }, { url: 'hotel' }, { url: 'hotel', bytes: true }, { url: 'proxy' }, { url: 'blocked' }]) {
    http.send(request).then(note, note)
  }
  await vi.advanceTimersByTimeAsync(59_000)
  expect(ended).toEqual(['hotel undefined -1', 'hotel undefined -1', 'proxy undefined -1', 'blocked undefined -1'])
  await vi.advanceTimersByTimeAsync(62_000)
  expect(ended.slice(4)).toEqual(['silent undefined -1', 'slow [1,2,3] 200'])
  vi.useRealTimers()
})

test('each refusal for a missing right sends an event, but only the first one is reported to the server', async () => {
  let told = 0
  const off = on('forbidden', () => told++)
  serve(() => [403, { code: 'user_access_forbidden', errorMsg: 'No' }])
  expect((await failure({ url: 'a' })).data.errorMsg).toBe('No')
  await failure({ url: 'b' })
  off()
  expect([told, reports.length]).toEqual([2, 1])
  expect(reports[0]).toMatch(/Status: 403 Url: a$/)
})

test('a file is returned as a Blob, and the error of a failed download as data', async () => {
  serve(() => [200, 'bytes'])
  expect(await (await http.send<Blob>({ url: 'export/a', bytes: true })).data.text()).toBe('"bytes"')
  serve(() => [400, { errorMsg: 'Nothing to export' }])
  expect((await failure({ url: 'export/a', bytes: true })).data).toEqual({ errorMsg: 'Nothing to export' })
})
