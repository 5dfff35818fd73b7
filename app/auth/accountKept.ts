import { showNotice } from '../core/dialogs/toasts'
import { res } from '../core/texts/texts'

/** Who deleted their account and signs in again has it back. */
export const tellAccountKept = () => showNotice(res('LOGIN.KEPT'))
