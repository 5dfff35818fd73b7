import { hideToast, toast } from '../core/dialogs/toasts'
import { on } from '../core/events'
import { backHome, navigateTo } from '../core/navigation/navigation'
import { router } from '../core/navigation/router'
import { useScreen } from '../core/navigation/screen'

/** Says that an address could not be shown, and tries it again when it is known. */
export function notFoundController() {
  const { url, banned, forbidden, deleted } = router.currentRoute.value.query
  const retry = () => navigateTo(String(url ?? '/'), {})

  useScreen({ title: 'NOTFOUND.TITLE', back: backHome })
  // An answer came: what this page says is true.
  if (toast.lostConnection) hideToast()
  console.error(`Unable to load url: ${url}`)
  if (url) on('refresh', retry)
  return { url, isBanned: banned === 'true', isForbidden: forbidden === 'true', isDeleted: deleted === 'true', retry }
}
