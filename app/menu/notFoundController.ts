import { hideToast, toast } from '../core/dialogs/toasts'
import { on } from '../core/events'
import { backHome, navigateTo } from '../core/navigation/navigation'
import { router } from '../core/navigation/router'
import { useScreen } from '../core/navigation/screen'
import { isSignedIn, validateLogin } from '../core/user/signedIn'

/** Controller of the page "not found". If the address is known, the user can open it again, also after signing in. */
export function notFoundController() {
  const { url, banned, forbidden, deleted } = router.currentRoute.value.query
  const retry = () => navigateTo(String(url ?? '/'), {})

  useScreen({ title: 'NOTFOUND.TITLE', back: backHome })
  // `http` takes a response with status 404 for a lost connection. This page says what has really happened.
  if (toast.lostConnection) hideToast()
  console.error(`Unable to load url: ${url}`)
  if (url) on('refresh', retry)
  // Opens the record again when the user signs in, also in another tab.
  if (url && !isSignedIn()) on('login-changed', retry)
  const signIn = () => validateLogin(retry, { returnUrl: String(url) })
  return { url, signIn, isBanned: banned === 'true', isForbidden: forbidden === 'true', isDeleted: deleted === 'true', retry }
}
