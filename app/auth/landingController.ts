import { analyticsService } from '../core/device/analytics'
import { nativeBridge } from '../core/device/nativeBridge'
import { fetchUserId } from '../core/http/userId'
import { addressParams } from '../core/navigation/addressParams'
import { navigateTo } from '../core/navigation/navigation'
import { router } from '../core/navigation/router'
import { useScreen } from '../core/navigation/screen'
import { isSignedIn } from '../core/user/signedIn'
import { createAccountController } from './createAccountController'

/** The page to which advertisements lead, for who has no account yet. Nothing for all others, who go home. */
export function landingController() {
  const home = () => navigateTo('/')
  useScreen({ title: 'AUTH.BD.TITLE', back: home })
  if (isSignedIn() || nativeBridge.isApp()) {
    // Without this page in the history, a step back would lead here again.
    router.replace('/')
    return
  }
  const { landingTag } = addressParams()
  fetchUserId().then(() => analyticsService.sendEvent('landingtag', landingTag)).catch(() => {})
  return createAccountController({ email: '', password: '', confirmPassword: '' }, home, {
    hideConfirmPassword: true, onCreateAccount: () => analyticsService.sendEvent('landing-create-account'),
  })
}
