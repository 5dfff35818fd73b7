import { authPersistence } from './authPersistence'
import { http } from '../http/http'
import { nativeBridge } from './nativeBridge'
import { pageState } from '../pageState'
import { settings } from '../settings'

declare global {
  interface Window {
    /** What the web analytics tag reads, and how others speak to it. */
    dataLayer?: unknown[]
    gtag?: (...command: unknown[]) => void
  }
}

type Details = [a?: string | null, b?: string | null, c?: string | null]

/** The makers of the iOS app ask the user before anything is counted. */
const asksConsent = () => nativeBridge.isNativeiOS() || window.DEBUG

const state = pageState(() => ({
  enabled: typeof window !== 'undefined' && !nativeBridge.isNativeiOS() && !navigator.webdriver,
}))
const isEnabled = () => state.enabled || (asksConsent() && !!authPersistence.getAnalyticsEnabled())

const listed = (details: unknown[]) => details.filter(Boolean).map((detail) => `, ${detail}`).join('')

/** Never disturbs what it counts. */
function quietly(act: () => unknown) {
  try {
    if (isEnabled()) act()
  } catch { /* a broken tag is no fault of the caller */ }
}

const sendOwn = (evt: 'event' | 'pageview', msg: string) => http.post('analytic', { cmd: 'send', evt, msg }).catch(() => {})

/** Adds the web analytics tag after the page has loaded. The Android app counts by itself. */
function loadTag() {
  if (!isEnabled() || !settings.analyticsScript || nativeBridge.isNativeAndroid() || window.gtag) return
  const queue = window.dataLayer ??= []
  // The tag accepts a command only as an `arguments` object, not as an array.
  window.gtag = function () { queue.push(arguments) } // eslint-disable-line prefer-rest-params
  window.gtag('js', new Date())
  window.gtag('config', settings.analyticsId, window.DEBUG ? { debug_mode: true } : {})
  const tag = document.createElement('script')
  tag.async = true
  tag.src = settings.analyticsScript + settings.analyticsId
  addEventListener('load', () => document.head.append(tag))
}

/** Counts events and page views: 1 is the web analytics tag, in the apps the native part; 2 is our own server. */
export const analyticsService = {
  init: loadTag,

  getAnalyticsEnabled: () => !!authPersistence.getAnalyticsEnabled() || state.enabled,
  /** The user's wish; a refusal takes effect only where consent is asked. */
  setAnalyticsEnabled(wished: boolean) {
    state.enabled = wished || !asksConsent()
    authPersistence.setAnalyticsEnabled(state.enabled)
    if (nativeBridge.isApp()) nativeBridge.setAnalyticsEnabled(state.enabled)
  },

  sendEvent(name: string, ...details: Details) {
    analyticsService.sendEvent1(name, ...details)
    analyticsService.sendEvent2(name, ...details)
  },
  sendEvent1: (name: string, ...details: Details) => quietly(() => {
    if (nativeBridge.isApp()) nativeBridge.sendEvent('event', name, listed(details))
    else window.gtag?.('event', name, { value: listed(details) })
  }),
  sendEvent2: (name: string, ...details: Details) => quietly(() => sendOwn('event', name + listed(details))),

  /** For what says something only about people who came back: from the fourth start on. */
  sendFirstEvent(name: string, ...details: Details) {
    if (authPersistence.getStartCounter() > 3) analyticsService.sendEvent(name, ...details)
  },

  /** On the next turn, when title and address are those of the new screen. */
  sendPageView: (path: string) => setTimeout(() => quietly(() => {
    if (nativeBridge.isApp()) nativeBridge.sendEvent('pageview', path)
    else window.gtag?.('event', 'pageview', { page_location: location.href, page_title: document.title, page_path: path })
    sendOwn('pageview', path)
  })),
}
