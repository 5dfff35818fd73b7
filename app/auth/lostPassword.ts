import { emailValidator } from '../../model/emailValidator'
import { showDialog } from '../core/dialogs'
import { showError } from '../core/errors'
import { alert } from '../core/messages'
import { res } from '../core/texts'
import { underWait } from '../core/waits'
import { authService } from './authService'
import LostPassword from './LostPassword.vue'
import LostPasswordFooter from './LostPasswordFooter.vue'

export interface LostPasswordModel {
  resetEmail: string
  send: () => void
}

/** Asks for the address to which the way to a new password is mailed. */
export function lostMyPwd(email: string) {
  const dialog = showDialog<LostPasswordModel>({
    title: res('LOGIN.ILOSTMYPWD'),
    popupStyle: true,
    model: {
      resetEmail: emailValidator.isValid(email) ? email : '',
      send() {
        dialog.close()
        sendResetEmail(dialog.model.resetEmail)
      },
    },
    content: LostPassword,
    footer: LostPasswordFooter,
  })
}

async function sendResetEmail(email: string) {
  try {
    await underWait(() => authService.forgotPassword(email))
    alert({ caption: res('QV.SUCCESSFUL'), msg: res('LOGIN.CHECKEMAIL') })
  } catch (failure) {
    showError(failure, { retry: () => sendResetEmail(email) })
  }
}
