import { authPersistence } from './authPersistence'
import { http } from '../http/http'
import { nativeBridge } from './nativeBridge'
import { pageState } from '../pageState'
import { settings } from '../settings'

declare global {
  interface Window {
    /** Command queue and function of the web analytics script. */
    dataLayer?: unknown[]
    gtag?: (...command: unknown[]) => void
  }
}

type Details = [a?: string | null, b?: string | null, c?: string | null]

/** Returns whether users must agree before anything is counted: only in the iOS app and in development builds. */
const asksConsent = () => nativeBridge.isNativeiOS() || window.DEBUG

const state = pageState(() => ({
  enabled: typeof window !== 'undefined' && !nativeBridge.isNativeiOS() && !navigator.webdriver,
}))
const isEnabled = () => state.enabled || (asksConsent() && !!authPersistence.getAnalyticsEnabled())

const listed = (details: unknown[]) => details.filter(Boolean).map((detail) => `, ${detail}`).join('')

/** Runs the action if counting is allowed. Failures are ignored, so that they never disturb the caller. */
function quietly(act: () => unknown) {
  try {
    if (isEnabled()) act()
  } catch { /* the analytics script has failed */ }
}

const sendOwn = (evt: 'event' | 'pageview', msg: string) => http.post('analytic', { cmd: 'send', evt, msg }).catch(() => {})

/** Adds the web analytics script after the page has loaded. The Android app has its own analytics. */
function loadTag() {
  if (!isEnabled() || !settings.analyticsScript || nativeBridge.isNativeAndroid() || window.gtag) return
  const queue = window.dataLayer ??= []
  // The script accepts a command only as an `arguments` object, not as an array.
  window.gtag = function () { queue.push(arguments) } // eslint-disable-line prefer-rest-params
  window.gtag('js', new Date())
  window.gtag('config', settings.analyticsId, window.DEBUG ? { debug_mode: true } : {})
  const tag = document.createElement('script')
  tag.async = true
  tag.src = settings.analyticsScript + settings.analyticsId
  addEventListener('load', () => document.head.append(tag))
}

/** Counts events and page views. sendEvent1 uses the web analytics script, or the native part of the apps; sendEvent2 our own server. */
export const analyticsService = {
  init: loadTag,

  getAnalyticsEnabled: () => !!authPersistence.getAnalyticsEnabled() || state.enabled,
  /** Saves the user's choice. A refusal only has an effect where users are asked. */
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

  /** Sends an event only from the fourth start of the application on, so that only returning users are counted. */
  sendFirstEvent(name: string, ...details: Details) {
    if (authPersistence.getStartCounter() > 3) analyticsService.sendEvent(name, ...details)
  },

  /** Counts a page view. In a timeout, so that title and address are those of the new screen. */
  sendPageView: (path: string) => setTimeout(() => quietly(() => {
    if (nativeBridge.isApp()) nativeBridge.sendEvent('pageview', path)
    else window.gtag?.('event', 'pageview', { page_location: location.href, page_title: document.title, page_path: path })
    sendOwn('pageview', path)
  })),
}
