// @vitest-environment jsdom
import { createApp } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { errorReporter, markShown, reportException, watchErrors } from './errorReporter'
import { freshPage } from '../pageState'

const server = vi.fn(async () => new Response())
const reports = () => server.mock.calls.map((call) => JSON.parse((call as unknown as [string, { body: string }])[1].body))
const prefix = `BD (${navigator.platform} - ${navigator.userAgent}): `

beforeEach(() => {
  freshPage()
  server.mockClear()
  vi.stubGlobal('fetch', server)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  history.replaceState(null, '', '/estimate/7?password=secret')
})

test('reports contain their level, and one page sends at most 25', () => {
  errorReporter.errorMsg('a')
  errorReporter.warnMsg('b')
  for (let count = 0; count < 30; count++) errorReporter.infoMsg('c')
  expect(reports().slice(0, 3)).toEqual([{ ver: '1.702', msg: 'a' }, { level: 'WARN', ver: '1.702', msg: 'b' }, { level: 'INFO', ver: '1.702', msg: 'c' }])
  expect(reports().length).toBe(25)
})

test('uncaught errors are reported once, without the query of an address', () => {
  watchErrors(createApp({}))
  const shown = { status: 500 }
  markShown(shown)
  const reject = (reason: unknown) => {
    const event = Object.assign(new Event('unhandledrejection', { cancelable: true }), { reason })
    window.dispatchEvent(event)
    return event.defaultPrevented
  }
  reportException(new Error('Broken'))
  reportException(new Error(`${prefix}Broken`))
  window.dispatchEvent(new ErrorEvent('error', { message: 'Script', filename: 'http://a/?password=secret', lineno: 3 }))
  expect([reject('a text'), reject({ status: 400, config: { url: 'client/7?token=secret' } }), reject(shown)]).toEqual([false, false, true])

  const page = { ver: '1.702', url: `${location.origin}/estimate/7`, line: -1 }
  expect(reports()).toEqual([
    { ...page, msg: expect.stringMatching(/^BD \(.*\): Broken Stack: Error: Broken\n/s) },
    { ver: '1.702', msg: 'Script', url: 'http://a/', line: 3 },
    { ...page, msg: `${prefix}a text` },
    { ...page, msg: `${prefix}Status: 400 Url: client/7` },
  ])
})
