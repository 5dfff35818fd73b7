import { watch, watchEffect } from 'vue'
import type { RouteLocationNormalized } from 'vue-router'
import { answerEvents, loadUserProfile } from './appEvents'
import { unregisterActiveControl } from './core/activeControl'
import { analyticsService } from './core/analytics'
import { followOtherTabs } from './auth/session'
import { getAppId } from './core/appId'
import { authPersistence } from './core/authPersistence'
import { broadcast, on } from './core/events'
import { framePainted } from './core/firstPaint'
import { head, writeHead } from './core/head'
import { nativeBridge } from './core/nativeBridge'
import { pullDownRefresh } from './core/pullDownRefresh'
import { keepsScreen, router, screen, screenShown } from './core/router'
import { serverUrls } from './core/serverUrls'
import { settings } from './core/settings'
import { shell } from './core/shell'
import { isSignedIn } from './core/signedIn'
import { findText, language, useLanguage, type Language } from './core/texts'
import { userService } from './core/userService'
import { armGuestReminder } from './guestReminder'
import { sendLanding } from './landing'
import { pageName, setPageKind } from './pageKind'

/** Starts the application: who is here, in which language, and what happens at every change of screen. */
export function startApp() {
  analyticsService.init()
  authPersistence.incStartCounter()
  rememberLanguage()
  answerEvents()
  if (isSignedIn()) {
    loadUserProfile()
    if (nativeBridge.isApp()) nativeBridge.registerPushNotification()
  }
  router.beforeEach(async (to, from) => {
    if (keepsScreen(to, from)) return true
    if (!startScreen(to)) return false
    await framePainted()
    return true
  })
  on('routeChangeCanceled', () => setPageKind(addressOf(screen.route)))
  writeHead()
  watchEffect(titlePage)
  watch(language, (shown) => { document.documentElement.lang = shown! })
  watchWindow()
}

/** The first texts. Nothing of the page shows before them, so it asks until they are here. */
export async function firstTexts() {
  const wanted = (authPersistence.getLangNoDefault() || authPersistence.getLangParam() || 'en') as Language
  for (;;) {
    try {
      return await useLanguage(wanted)
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 2000))
    }
  }
}

/** What may wait until the first screen stands. */
export async function afterStart() {
  getAppId()
  armGuestReminder()
  followOtherTabs()
  if (settings.facebookAppId) (await import('./core/facebookSdk')).loadFacebookSdk()
}

/** An address may choose the language of somebody who never chose one. */
function rememberLanguage() {
  const asked = authPersistence.getLangParam() as 'en' | 'fr' | null
  if (!asked || authPersistence.getLangNoDefault()) return
  authPersistence.setLang(asked)
  // The account learns it too; nobody waits for that.
  if (isSignedIn()) userService.sendNewLanguage(asked).catch(() => {})
}

const addressOf = ({ fullPath }: RouteLocationNormalized) => fullPath.replace(/^\/(en|fr)(?=\/|\?|$)/, '').replace(/\/$/, '') || '/'

function startScreen(to: RouteLocationNormalized) {
  const address = addressOf(to)
  // A page that stands inside somebody's site shows forms and nothing else.
  if (shell.iframe && !address.startsWith('/form-emb')) return false
  broadcast('url/changed')
  pullDownRefresh.setEnabled(false)
  setPageKind(address)
  unregisterActiveControl()
  const wanted = authPersistence.getLangNoDefault() || to.params.lang
  if (wanted) {
    authPersistence.setLang(String(wanted))
    if (wanted !== language.value && language.value) useLanguage(wanted as Language).catch(() => {})
  }
  head.canonicalUrl = serverUrls.domainName() + address
  broadcast('left-menu', false)
  broadcast('scroll-disabled', false)
  if (nativeBridge.isApp()) setTimeout(() => nativeBridge.onPageFinished(), 2000)
  return true
}

/** Title and description of the address, until the screen names its record. */
function titlePage() {
  const { title = 'QV.TITLE', description = 'QV.DESCRIPTION', mainImageUrl } = screen.route.meta
  head.title = findText(title) || head.title
  head.description = findText(description) || head.description
  if (mainImageUrl) head.mainImageUrl = mainImageUrl
}

/** The new screen stands in the page. */
export function viewLoaded() {
  broadcast('close-all')
  sendLanding(screen.route.query)
  analyticsService.sendPageView(pageName(screen.route.fullPath))
  screenShown()
}

function watchWindow() {
  let isTinyScreen = false
  window.addEventListener('resize', () => {
    broadcast('left-menu', false)
    if (isTinyScreen || window.innerHeight >= 320) return
    isTinyScreen = true
    analyticsService.sendFirstEvent('fullpage-mode-on')
  })
  window.addEventListener('online', () => broadcast('back-online'))
}
