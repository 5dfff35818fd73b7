import { authPersistence } from './core/device/authPersistence'
import { shell } from './core/navigation/shell'
import { isSignedIn } from './core/user/signedIn'
import { dialogStack } from './core/dialogs/dialogs'
import { showToast } from './core/dialogs/toasts'

let timer: ReturnType<typeof setTimeout> | undefined

/** Starts a timer that reminds guests to create an account, once they have entered data that they could lose. */
export function armGuestReminder() {
  clearTimeout(timer)
  timer = setTimeout(() => {
    if (isSignedIn()) return
    // With an open dialog the user is busy, perhaps signing in.
    const isBusy = shell.fullScreen || shell.preview || dialogStack.dialogs.length
    if (isBusy || !authPersistence.getGuestModifiedData()) return armGuestReminder()
    // If the reminder can't be loaded (no connection), the timer starts again.
    import('./auth/SignInToastView.vue').then((view) => showToast(view.default), armGuestReminder)
  }, 60_000)
}
