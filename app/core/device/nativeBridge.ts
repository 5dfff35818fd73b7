import { errorReporter } from '../http/errorReporter'

declare global {
  interface Window {
    /** The native part of the Android app. */
    qv?: Record<string, (...args: unknown[]) => unknown>
    /** The native part of the iOS app: its stored values, put here before the page's scripts run. */
    bdiOS?: { apiVersion: string, local: Record<string, unknown> }
    webkit?: { messageHandlers?: { bdMessageHandler?: { postMessage: (message: { cmd: string, args: string }) => void } } }
    /** Called by the native part with the name of a callback; answers the function, once. */
    globalAppCallbackFunc?: (name: string) => Callback | undefined
  }
}

type Callback = (...answers: never[]) => void
type Text = string | null | undefined

/** What the native part says of an upload: code 200 is success, `data` is the server's answer. */
export interface NativeUpload { code: number, data: unknown }
export interface NativeLocation { lat: number, lng: number, dateTime?: string }

// Controllers run in tests without a browser.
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

/** Android takes the arguments in their order, iOS as JSON text under their names. In a browser nothing happens. */
function call(cmd: string, args: object = {}, encode: (args: object) => string = JSON.stringify) {
  const qv = android()
  if (qv) return qv[cmd]?.(...Object.values(args).map((value) => value ?? ''))
  return ios()?.handler.postMessage({ cmd, args: encode(args) })
}

/** For the commands whose texts the iOS app unpacks once more by itself. */
const encodeTwice = (args: object) => `{${Object.entries(args).map(([name, value]) =>
  `"${name}":"${String(value ?? '').replaceAll('"', '\\\\"').replaceAll('\n', '\\\\n')}"`)}}`

const pending = new Map<string, Callback>()
let callbacks = 0

/** The text by which the native part fetches a function, once, to answer. */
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

/** The phone's native part. Callers ask `isApp()` first: in a browser only `print` and the questions do something. */
export const nativeBridge = {
  isApp: () => !!(android()?.isApp() ?? ios()),
  isNativeAndroid: () => !!android()?.isApp(),
  isNativeiOS: () => !!ios(),
  getPlatform: () => (nativeBridge.isNativeAndroid() ? 'android' : ios() ? 'ios' : 'web'),
  /** The scheme of a return address that opens the app again. */
  getNativeProtocol: () => (ios() ? 'com.bildora' : 'https'),
  apiVersion: () => (android()?.apiVersion() ?? ios()?.apiVersion) as string,

  /** Permissions are a list with commas: CAMERA, WRITE_EXTERNAL_STORAGE, READ_CONTACTS, ACCESS_FINE_LOCATION, ATT... */
  checkPermissions: (permissions: string, answer: (granted: boolean) => void) =>
    call('checkPermissions', { permissions, callback: once(answer) }),
  /** A file picker of the page may open only when both answers are true. */
  askPermissions: (permissions: string, answer: (granted: boolean, proceed: boolean) => void) =>
    call('askPermissions', { permissions, callback: once(answer) }),
  openOSAppSettings: () => call('openOSAppSettings'),

  /** Uploads go to an absolute address. */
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
  /** Without a result the link was not made. */
  plaidConnect: (linkToken: string, linked: (result?: string) => void) => call('plaidConnect', { linkToken, callback: once(linked) }),

  /** False when the phone does not take the request; no fix when none could be had. */
  getLocation(found: (fix?: NativeLocation) => void) {
    const taken = call('getLocation', { callback: once(found) })
    return !!(ios() ?? taken)
  },
  configGPSDataCollection: (state: 0 | 1, intervalSeconds: number, keepOnHighFreq?: boolean | null) =>
    call('configGPSDataCollection', { state, intervalSeconds, keepOnHighFreq: !!keepOnHighFreq }),

  registerPushNotification() {
    if (ios()) call('registerPushNotification')
  },
  /** No push messages of this kind while a screen shows them. */
  addExcludeEventType: (eventType: number) => call('addExcludeEventType', { eventType }),
  removeExcludeEventType: (eventType: number) => call('removeExcludeEventType', { eventType }),

  logIn: (provider: string) => call('signIn', { provider }),
  onAuthentificationChanged: () => call('onAuthentificationChanged'),
  onPageFinished: () => call('onPageFinished'),
  sendEvent: (type: 'event' | 'pageview', name: string, msg?: string) => call('sendEvent', { type, name, msg }, encodeTwice),
  setAnalyticsEnabled(enabled: boolean) {
    if (ios()) call('setAnalyticsEnabled', { enabled: String(enabled) })
  },

  // What the Android app alone offers, and not in every version.
  /** Entries of the phone's address book, as JSON text: those that match a text, or the one with this id. */
  getContacts: (filter: string, isSearch: boolean, externalId: string, most: number) =>
    android()?.getContacts?.(filter, isSearch, externalId, most) as Text,
  /** The newest entries of its log, as JSON text. */
  getDebugLogs: (position: number) => android()?.getDebugLogs?.(position) as Text,
  /** The keyboard for the field that has the focus. */
  setInputType: (type: 'text' | 'numeric' | 'decimal') => android()?.setInputType?.(type),
  goBack: () => android()?.goBack?.(),
  /** Brings the app up to date; false where it can't. */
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
