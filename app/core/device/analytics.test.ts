// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { analyticsService } from './analytics'
import { authPersistence } from './authPersistence'
import { http } from '../http/http'
import { nativeBridge } from './nativeBridge'
import { freshPage } from '../pageState'

/**
 * The server rejects every request, so the tests also show that a failed sendOwn() doesn't disturb
 * the caller.
 */
const own = vi.spyOn(http, 'post').mockRejectedValue({ status: 500 })
const native = vi.spyOn(nativeBridge, 'sendEvent').mockReturnValue(undefined)
const isIos = vi.spyOn(nativeBridge, 'isNativeiOS')
const tag = vi.fn()

/**
 * Acts like a new start of the application: localStorage is kept, so saved answers survive. The
 * platform is set first, because the initial `enabled` depends on it.
 */
function start(ios: boolean) {
  isIos.mockReturnValue(ios)
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(ios)
  authPersistence.forgetMemory()
  freshPage()
  for (const channel of [own, native, tag]) channel.mockClear()
  analyticsService.init()
}

beforeEach(() => {
  localStorage.clear()
  // With gtag already present, init() returns before it adds the script.
  window.gtag = tag
})

test('an event is sent to the analytics script and to our server, without empty details', async () => {
  start(false)
  analyticsService.sendEvent('account', 'signin', undefined, 'Own')
  // listed() puts a comma before each detail that isn't empty, so the value starts with one and
  // the undefined detail leaves no gap.
  expect(tag).toHaveBeenCalledWith('event', 'account', { value: ', signin, Own' })
  expect(own).toHaveBeenCalledWith('analytic', { cmd: 'send', evt: 'event', msg: 'account, signin, Own' })
  analyticsService.sendPageView('/home')
  await vi.waitFor(() => expect(own).toHaveBeenCalledWith('analytic', { cmd: 'send', evt: 'pageview', msg: '/home' }))
  tag.mockImplementationOnce(() => { throw new Error('A broken tag') })
  // Needs no expect: the test would fail if the error got past quietly().
  analyticsService.sendEvent1('account')
})

test('only the iOS app needs consent before it sends events, and remembers the answer', () => {
  start(true)
  analyticsService.sendEvent('a')
  analyticsService.setAnalyticsEnabled(true)
  analyticsService.sendEvent('b', 'c')
  expect(native.mock.calls).toEqual([['event', 'b', ', c']])
  start(true)
  // After the new start `enabled` is false again on iOS, so this true comes from the saved answer.
  expect(analyticsService.getAnalyticsEnabled()).toBe(true)
  analyticsService.setAnalyticsEnabled(false)
  start(true)
  expect(analyticsService.getAnalyticsEnabled()).toBe(false)
  // The answer can also come from the account when the user signs in.
  authPersistence.setAnalyticsEnabled(true)
  // The service's own `enabled` is still false here; isEnabled() reads the saved answer again for
  // each event.
  analyticsService.sendEvent('d')
  expect(native.mock.calls).toEqual([['event', 'd', '']])

  start(false)
  // Where nobody is asked, a refusal is turned into true before it is saved.
  analyticsService.setAnalyticsEnabled(false)
  expect(analyticsService.getAnalyticsEnabled()).toBe(true)
})

test('sendFirstEvent sends events only from the fourth start on', () => {
  start(false)
  for (let starts = 1; starts <= 4; starts++) {
    authPersistence.incStartCounter()
    analyticsService.sendFirstEvent(`start ${starts}`)
  }
  expect(tag.mock.calls.map(([, name]) => name)).toEqual(['start 4'])
})
