import type { Component } from 'vue'
import { analyticsService } from '../core/device/analytics'
import { dialogStack, showDialog } from '../core/dialogs/dialogs'
import { broadcast } from '../core/events'
import { nativeBridge } from '../core/device/nativeBridge'
import { isAndroid, isiOS } from '../core/device/platform'
import { router } from '../core/navigation/router'
import { settings } from '../core/settings'
import type { AccountRequest, SignInRequest } from '../core/user/signedIn'
import { res } from '../core/texts/texts'
import { closeLeftMenu } from '../menu/leftMenu'
import { autoLogIn } from './accountActions'
import type { AccountModel } from './accountForm'
import { suggestNativeApp } from './appSuggestion'
import CreateAccountView from './CreateAccountView.vue'
import SignInView from './SignInView.vue'

const isAsked = () => dialogStack.dialogs.some((dialog) => dialog.view === SignInView)

/**
 * Signs the user in: with their external provider if the request allows that (`auto`), otherwise with a dialog. Several refused requests
 * open only one dialog.
 */
export function showLogIn(request: SignInRequest = {}) {
  if (isAsked()) return
  if (request.auto) {
    analyticsService.sendEvent('auto-sign-in')
    if (autoLogIn(request)) return
  }
  analyticsService.sendEvent('show-log-in')
  // With `refresh`, the user stays on this screen after signing in again: open dialogs and their text are kept.
  if (!request.refresh) broadcast('close-all')
  closeLeftMenu()
  showAccountDialog(res('QV.SIGNIN'), SignInView, request)
}

/** Opens the dialog to create an account. Invited people on a phone are offered the app first. */
export async function showCreateAccount(request: AccountRequest = {}) {
  const store = isAndroid() ? settings.androidStore : isiOS() && settings.iosStore
  if (request.fromInvite && store && !nativeBridge.isApp() && !await suggestNativeApp()) return
  analyticsService.sendEvent('show-create-account')
  showAccountDialog(res('LOGIN.CREATEANACCOUNT'), CreateAccountView, request)
}

function showAccountDialog(title: string, view: Component, request: SignInRequest) {
  const { email, password, returnUrl, refresh, error, reason } = request
  const { landing } = router.currentRoute.value.query
  const model: AccountModel = {
    email: email ?? '',
    password: password ?? '',
    confirmPassword: '',
    landing: landing ? `landing=${landing}` : undefined,
    returnUrl,
    refresh,
    error,
    reason,
  }
  showDialog(view, { title, props: { model } })
}
