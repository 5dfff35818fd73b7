import { authPersistence } from './core/device/authPersistence'
import { shell } from './core/navigation/shell'
import { isSignedIn } from './core/user/signedIn'
import { dialogStack } from './core/dialogs/dialogs'
import { showToast } from './core/dialogs/toasts'

let timer: ReturnType<typeof setTimeout> | undefined

/** Reminds a guest who has entered something that an account keeps it. */
export function armGuestReminder() {
  clearTimeout(timer)
  timer = setTimeout(() => {
    if (isSignedIn()) return
    // Whoever has a dialog open is busy, perhaps with signing in.
    const isBusy = shell.fullScreen || shell.preview || dialogStack.dialogs.length
    if (isBusy || !authPersistence.getGuestModifiedData()) return armGuestReminder()
    // Without a connection there is another time.
    import('./auth/SignInToastView.vue').then((view) => showToast(view.default), armGuestReminder)
  }, 60_000)
}
