import { errorReporter } from '../http/errorReporter'

declare global {
  interface Window {
    /** The native part of the Android app. */
    qv?: Record<string, (...args: unknown[]) => unknown>
    /** The iOS app's stored values. Its native part sets them before the page's scripts run. */
    bdiOS?: { apiVersion: string, local: Record<string, unknown> }
    webkit?: { messageHandlers?: { bdMessageHandler?: { postMessage: (message: { cmd: string, args: string }) => void } } }
    /** Called by the native part with the name of a callback. Returns the function, once. */
    globalAppCallbackFunc?: (name: string) => Callback | undefined
  }
}

type Callback = (...answers: never[]) => void
type Text = string | null | undefined

/** The result of an upload by the native part: code 200 is success, `data` is the server's response. */
export interface NativeUpload { code: number, data: unknown }
export interface NativeLocation { lat: number, lng: number, dateTime?: string }

// Controllers can also run without a browser.
const page = (typeof window === 'undefined' ? {} : window) as Window

const android = () => (page.qv?.isApp ? page.qv : undefined)

function ios() {
  const handler = page.webkit?.messageHandlers?.bdMessageHandler
  if (!handler || android()) return undefined
  if (!page.bdiOS?.local) {
    console.error('The native part has not filled bdiOS')
    page.bdiOS = { apiVersion: 'v1', ...page.bdiOS, local: {} }
  }
  return { handler, ...page.bdiOS! }
}

/** Calls the native part. Android gets the arguments in their order, iOS as JSON with their names. Does nothing in a browser. */
function call(cmd: string, args: object = {}, encode: (args: object) => string = JSON.stringify) {
  const qv = android()
  if (qv) return qv[cmd]?.(...Object.values(args).map((value) => value ?? ''))
  return ios()?.handler.postMessage({ cmd, args: encode(args) })
}

/** Escapes arguments twice, for the commands whose arguments the iOS app unescapes twice. */
const encodeTwice = (args: object) => `{${Object.entries(args).map(([name, value]) =>
  `"${name}":"${String(value ?? '').replaceAll('"', '\\\\"').replaceAll('\n', '\\\\n')}"`)}}`

const pending = new Map<string, Callback>()
let callbacks = 0

/** Returns the JavaScript expression with which the native part gets a callback. The expression can be used only once. */
function once(callback: Callback) {
  const name = `appCallback${callback.name}${callbacks++}`
  pending.set(name, callback)
  return `window.globalAppCallbackFunc('${name}')`
}

page.globalAppCallbackFunc = (name) => {
  const callback = pending.get(name)
  pending.delete(name)
  if (!callback) errorReporter.errorMsg(`Unable to find callback name: ${name}`)
  return callback
}

/** Commands to the phone app's native part. Call `isApp()` first: in a browser, all commands but `print` do nothing. */
export const nativeBridge = {
  isApp: () => !!(android()?.isApp() ?? ios()),
  isNativeAndroid: () => !!android()?.isApp(),
  isNativeiOS: () => !!ios(),
  getPlatform: () => (nativeBridge.isNativeAndroid() ? 'android' : ios() ? 'ios' : 'web'),
  /** Returns the URL scheme of addresses that open the app again. */
  getNativeProtocol: () => (ios() ? 'com.bildora' : 'https'),
  apiVersion: () => (android()?.apiVersion() ?? ios()?.apiVersion) as string,

  /** `permissions` are separated by commas: CAMERA, WRITE_EXTERNAL_STORAGE, READ_CONTACTS, ACCESS_FINE_LOCATION, ATT... */
  checkPermissions: (permissions: string, answer: (granted: boolean) => void) =>
    call('checkPermissions', { permissions, callback: once(answer) }),
  /** Asks the user for permissions. The page can open a file picker only if both values in the answer are true. */
  askPermissions: (permissions: string, answer: (granted: boolean, proceed: boolean) => void) =>
    call('askPermissions', { permissions, callback: once(answer) }),
  openOSAppSettings: () => call('openOSAppSettings'),

  /** The address for all uploads must be absolute. */
  takeAPicture: (destinationUrl: string, uploaded: (upload: NativeUpload) => void) =>
    call('takeAPicture', { destinationUrl, callback: once(uploaded) }),
  uploadPicture: (destinationUrl: string, uploaded: (upload: NativeUpload) => void) =>
    call('uploadPicture', { destinationUrl, callback: once(uploaded) }),
  uploadFile: (destinationUrl: string, uploaded: (upload: NativeUpload) => void) =>
    call('uploadFile', { destinationUrl, callback: once(uploaded) }),
  downloadBlob: (fileName: string, base64String: string, sendNotification: boolean) =>
    call('downloadBlob', { fileName, base64String, sendNotification: ios() ? Number(sendNotification) : sendNotification }),

  open: (url: string) => call('open', { url }),
  print(jobName: string) {
    if (android()?.print || ios()) call('print', { jobName }, encodeTwice)
    else page.print()
  },
  sendBySMS: (phone: Text, body: Text, permalink: Text) => call('sendBySMS', { phone, body, permalink }, encodeTwice),
  reviewApp: (done: () => void) => call('reviewApp', { callback: once(done) }),
  /** Links a bank account. `result` is undefined if the user has canceled. */
  plaidConnect: (linkToken: string, linked: (result?: string) => void) => call('plaidConnect', { linkToken, callback: once(linked) }),

  /** Returns false if the phone doesn't accept the request. `fix` is undefined if the position is unknown. */
  getLocation(found: (fix?: NativeLocation) => void) {
    const taken = call('getLocation', { callback: once(found) })
    return !!(ios() ?? taken)
  },
  configGPSDataCollection: (state: 0 | 1, intervalSeconds: number, keepOnHighFreq?: boolean | null) =>
    call('configGPSDataCollection', { state, intervalSeconds, keepOnHighFreq: !!keepOnHighFreq }),

  registerPushNotification() {
    if (ios()) call('registerPushNotification')
  },
  /** Stops push messages of a type, while a screen shows their content anyway. */
  addExcludeEventType: (eventType: number) => call('addExcludeEventType', { eventType }),
  removeExcludeEventType: (eventType: number) => call('removeExcludeEventType', { eventType }),

  logIn: (provider: string) => call('signIn', { provider }),
  onAuthentificationChanged: () => call('onAuthentificationChanged'),
  onPageFinished: () => call('onPageFinished'),
  sendEvent: (type: 'event' | 'pageview', name: string, msg?: string) => call('sendEvent', { type, name, msg }, encodeTwice),
  setAnalyticsEnabled(enabled: boolean) {
    if (ios()) call('setAnalyticsEnabled', { enabled: String(enabled) })
  },

  // Only in the Android app, and not in all of its versions.
  /** Returns entries of the phone's address book as JSON: those that match a text, or the one with this id. */
  getContacts: (filter: string, isSearch: boolean, externalId: string, most: number) =>
    android()?.getContacts?.(filter, isSearch, externalId, most) as Text,
  /** Returns the newest entries of the app's log as JSON. */
  getDebugLogs: (position: number) => android()?.getDebugLogs?.(position) as Text,
  /** Chooses the phone's keyboard for the focused field. */
  setInputType: (type: 'text' | 'numeric' | 'decimal') => android()?.setInputType?.(type),
  goBack: () => android()?.goBack?.(),
  /** Updates the app if it is outdated. Returns false if the app can't do that. */
  validateAppVersion() {
    const qv = android()
    if (!qv?.validateAppVersion) return false
    qv.validateAppVersion()
    return true
  },

  getPersistence: (key: string) => (android()?.getPersistence(key) ?? ios()?.local[key]) as Text,
  setPersistence(key: string, value: unknown) {
    const local = ios()?.local
    if (local) local[key] = value ?? null
    call('setPersistence', { key, value: value === null || value === undefined ? null : String(value) })
  },
}
