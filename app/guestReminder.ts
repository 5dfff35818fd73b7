import { authPersistence } from './core/authPersistence'
import { shell } from './core/shell'
import { isSignedIn } from './core/signedIn'

let timer: ReturnType<typeof setTimeout> | undefined

/** Reminds a guest who has entered something that an account keeps it. */
export function armGuestReminder() {
  clearTimeout(timer)
  timer = setTimeout(async () => {
    if (isSignedIn()) return
    if (!authPersistence.getGuestModifiedData() || shell.fullScreen || shell.preview) return armGuestReminder()
    const { showPleaseLogIn } = await import('./auth/pleaseLogIn')
    showPleaseLogIn()
  }, 60_000)
}
