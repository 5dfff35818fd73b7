import type { Component } from 'vue'
import { analyticsService } from '../core/device/analytics'
import { authPersistence } from '../core/device/authPersistence'
import { dialogStack, showDialog } from '../core/dialogs/dialogs'
import { broadcast } from '../core/events'
import { nativeBridge } from '../core/device/nativeBridge'
import { isAndroid, isiOS } from '../core/device/platform'
import { router } from '../core/navigation/router'
import { pageState } from '../core/pageState'
import { settings } from '../core/settings'
import type { AccountRequest, SignInRequest } from '../core/user/signedIn'
import { res } from '../core/texts/texts'
import { closeLeftMenu } from '../menu/leftMenu'
import { autoLogIn } from './accountActions'
import type { AccountModel } from './accountForm'
import { suggestNativeApp } from './appSuggestion'
import CreateAccountView from './CreateAccountView.vue'
import SignInView from './SignInView.vue'

const state = pageState(() => ({ isTrying: false }))
const isAsked = () => dialogStack.dialogs.some((dialog) => dialog.view === SignInView)

/**
 * Signs in: without a word when the request asks for that and it works, else by the dialog. One answer counts for all requests that were
 * refused.
 */
export async function showLogIn(request: SignInRequest = {}) {
  if (request.auto) {
    // A further try would lie over the dialog as a wait.
    if (state.isTrying || isAsked()) return
    analyticsService.sendEvent('auto-sign-in')
    const token = authPersistence.getToken()
    state.isTrying = true
    const isSignedIn = await autoLogIn(request)
    state.isTrying = false
    // Another tab may have been quicker.
    authPersistence.rereadTokens()
    if (isSignedIn || token !== authPersistence.getToken()) return
  }
  if (isAsked()) return
  analyticsService.sendEvent('show-log-in')
  // Who goes on here after signing in again may have begun to write in a dialog.
  if (!request.refresh) broadcast('close-all')
  closeLeftMenu()
  showAccountDialog(res('QV.SIGNIN'), SignInView, request)
}

/** Creates an account; whoever was invited and reads this on a phone hears of the app first. */
export async function showCreateAccount(request: AccountRequest = {}) {
  const store = isAndroid() ? settings.androidStore : isiOS() && settings.iosStore
  if (request.fromInvite && store && !nativeBridge.isApp() && !await suggestNativeApp()) return
  analyticsService.sendEvent('show-create-account')
  showAccountDialog(res('LOGIN.CREATEANACCOUNT'), CreateAccountView, request)
}

function showAccountDialog(title: string, view: Component, request: SignInRequest) {
  const { email, password, returnUrl, refresh, error } = request
  const { landing } = router.currentRoute.value.query
  const model: AccountModel = {
    email: email ?? '',
    password: password ?? '',
    confirmPassword: '',
    landing: landing ? `landing=${landing}` : undefined,
    returnUrl,
    refresh,
    error,
  }
  showDialog(view, { title, props: { model } })
}
