import { showNotice } from '../core/dialogs/toasts'
import { res } from '../core/texts/texts'

/** Tells users who had deleted their account that signing in again has restored it. */
export const notifyAccountKept = () => showNotice(res('LOGIN.KEPT'))
