import { analyticsService } from '../core/device/analytics'
import { nativeBridge } from '../core/device/nativeBridge'
import { fetchUserId } from '../core/http/userId'
import { addressParams } from '../core/navigation/addressParams'
import { navigateTo } from '../core/navigation/navigation'
import { router } from '../core/navigation/router'
import { useScreen } from '../core/navigation/screen'
import { isSignedIn } from '../core/user/signedIn'
import { createAccountController } from './createAccountController'

/** Controller of the page for visitors from advertisements. Others are sent to the home screen, and get no controller. */
export function landingController() {
  const home = () => navigateTo('/')
  useScreen({ title: 'AUTH.BD.TITLE', back: home })
  if (isSignedIn() || nativeBridge.isApp()) {
    // Replaces this page in the history: otherwise "Back" would lead here again.
    router.replace('/')
    return
  }
  const { landingTag } = addressParams()
  fetchUserId().then(() => analyticsService.sendEvent('landingtag', landingTag)).catch(() => {})
  return createAccountController({ email: '', password: '', confirmPassword: '' }, home, {
    hideConfirmPassword: true, onCreateAccount: () => analyticsService.sendEvent('landing-create-account'),
  })
}
