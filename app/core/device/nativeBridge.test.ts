// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { nativeBridge } from './nativeBridge'

// nativeBridge looks up these globals at each call, so a phone left behind would still be detected
// in the next test.
afterEach(() => {
  for (const name of ['qv', 'bdiOS', 'webkit'] as const) delete window[name]
  vi.restoreAllMocks()
})

/** Gets a callback in the way the native part does. */
const evaluate = (name: unknown) => window.eval(String(name)) as ((...answers: unknown[]) => void) | undefined

/**
 * Installs a fake native part and returns the list in which it records commands. The list fills up
 * as the test goes on.
 */
function phone(kind: 'android' | 'ios') {
  const calls: unknown[][] = []
  if (kind === 'ios') {
    window.bdiOS = { apiVersion: 'v3', local: { Lang: 'fr' } }
    window.webkit = { messageHandlers: { bdMessageHandler: { postMessage: ({ cmd, args }) => calls.push([cmd, args]) } } }
  } else {
    const own: Record<string, unknown> = { isApp: true, apiVersion: 'v2', getPersistence: 'fr', getLocation: true }
    // Every property is a function, so any command seems to exist. Calls without arguments, such
    // as isApp(), are not recorded, which keeps the detection of the phone out of the list.
    window.qv = new Proxy({}, {
      get: (_, name: string) => (...args: unknown[]) => {
        if (args.length) calls.push([name, ...args])
        return own[name]
      },
    })
  }
  return calls
}

test('the browser and both phone apps are recognized', () => {
  const here = () => [nativeBridge.isApp(), nativeBridge.getPlatform(), nativeBridge.getNativeProtocol(), nativeBridge.apiVersion()]
  expect(here()).toEqual([false, 'web', 'https', undefined])
  phone('ios')
  expect(here()).toEqual([true, 'ios', 'com.bildora', 'v3'])
  // The iOS globals are still set here. ios() returns undefined as soon as android() finds its
  // object, so Android wins.
  phone('android')
  expect(here()).toEqual([true, 'android', 'https', 'v2'])
})

test('each app gets commands in its own format', () => {
  const name = 'Roof 24" "A"\nback'
  // The actions are functions because each one runs on both phones. Android expects the plain
  // values in order, with '' for null; iOS expects the command and one JSON text.
  const commands: [act: () => unknown, android: unknown[], ios: [string, string]][] = [
    [() => nativeBridge.open('https://a/?b="c"'), ['open', 'https://a/?b="c"'], ['open', '{"url":"https://a/?b=\\"c\\""}']],
    [() => nativeBridge.downloadBlob('24" pipe.pdf', 'AA==', true), ['downloadBlob', '24" pipe.pdf', 'AA==', true],
      ['downloadBlob', '{"fileName":"24\\" pipe.pdf","base64String":"AA==","sendNotification":1}']],
    [() => nativeBridge.configGPSDataCollection(1, 120, null), ['configGPSDataCollection', 1, 120, false],
      ['configGPSDataCollection', '{"state":1,"intervalSeconds":120,"keepOnHighFreq":false}']],
    [() => nativeBridge.logIn('Own'), ['signIn', 'Own'], ['signIn', '{"provider":"Own"}']],
    [() => nativeBridge.setPersistence('Name', name), ['setPersistence', 'Name', name],
      ['setPersistence', JSON.stringify({ key: 'Name', value: name })]],
    [() => nativeBridge.setPersistence('Name', null), ['setPersistence', 'Name', ''], ['setPersistence', '{"key":"Name","value":null}']],
    // The iOS app unescapes the arguments of these commands twice.
    [() => nativeBridge.print(name), ['print', name], ['print', String.raw`{"jobName":"Roof 24\\" \\"A\\"\\nback"}`]],
    [() => nativeBridge.sendBySMS(null, 'a "b"', 'c'), ['sendBySMS', '', 'a "b"', 'c'],
      ['sendBySMS', String.raw`{"phone":"","body":"a \\"b\\"","permalink":"c"}`]],
    [() => nativeBridge.sendEvent('pageview', '/home'), ['sendEvent', 'pageview', '/home', ''],
      ['sendEvent', '{"type":"pageview","name":"/home","msg":""}']],
  ]
  // iOS must go first: once window.qv exists, commands no longer reach the iOS handler.
  const ios = phone('ios')
  for (const [act] of commands) act()
  const android = phone('android')
  for (const [act] of commands) act()

  expect(ios).toEqual(commands.map(([, , expected]) => expected))
  expect(android).toEqual(commands.map(([, expected]) => expected))
})

test('stored values of the iOS app can be read at once, also those that were just written', () => {
  phone('ios')
  // Posting a message returns no stored value, so setPersistence also writes to bdiOS.local, where
  // getPersistence finds the address immediately.
  nativeBridge.setPersistence('Email', 'a@b.ca')
  expect([nativeBridge.getPersistence('Lang'), nativeBridge.getPersistence('Email')]).toEqual(['fr', 'a@b.ca'])

  // The message handler remains, so the page still counts as iOS. ios() then logs an error,
  // silenced here, and fills in version v1 with an empty store, hence undefined for Lang.
  delete window.bdiOS
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect([nativeBridge.apiVersion(), nativeBridge.getPersistence('Lang')]).toEqual(['v1', undefined])
})

test('the native part can call each callback only once', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const calls = phone('android')
  const answers: unknown[] = []
  // The name of this constant becomes part of the callback's registered name, as the last
  // expectation shows.
  const granted = (...answer: unknown[]) => answers.push(answer)
  nativeBridge.askPermissions('CAMERA,ATT', granted)
  nativeBridge.askPermissions('CAMERA,ATT', granted)
  // The third entry of each recorded call is the expression that once() made, after the command
  // and the permissions.
  const [[, , first], [, , second]] = calls

  evaluate(first)!(true, false)
  expect(answers).toEqual([[true, false]])
  // Without their first run of digits the two expressions are equal: only the counter separates
  // two registrations of the same function.
  expect(String(first).replace(/\d+/, '')).toBe(String(second).replace(/\d+/, ''))
  // Evaluating the first expression above removed its entry, so a repeat finds nothing and reports
  // an error. The second registration is unaffected.
  expect(evaluate(first)).toBeUndefined()
  expect(evaluate(second)).toBe(granted)
  expect(console.log).toHaveBeenCalledWith('Error reporting: ', expect.stringMatching(/^Unable to find callback name: appCallbackgranted\d+$/))
})

// getLocation decides its result differently per phone: on iOS the presence of the handler is
// enough, on Android the native answer counts, and a browser has neither.
test('some commands exist only in one of the apps', () => {
  const both = () => {
    nativeBridge.registerPushNotification()
    nativeBridge.setAnalyticsEnabled(false)
    return nativeBridge.getLocation(() => {})
  }
  // In a browser, print falls back to window.print, which is replaced here to count the call.
  const printed = vi.spyOn(window, 'print').mockImplementation(() => {})
  expect(both()).toBe(false)
  nativeBridge.print('Estimate')
  expect(printed).toHaveBeenCalledOnce()

  const ios = phone('ios')
  expect(both()).toBe(true)
  expect(ios.map(([cmd]) => cmd)).toEqual(['registerPushNotification', 'setAnalyticsEnabled', 'getLocation'])
  // The flag is sent as text, so false arrives in quotes.
  expect(ios[1][1]).toBe('{"enabled":"false"}')

  const android = phone('android')
  expect(both()).toBe(true)
  // The other two commands check ios() first, which is undefined now that window.qv exists, so
  // they send nothing.
  expect(android.map(([cmd]) => cmd)).toEqual(['getLocation'])
})
