import { computed, reactive } from 'vue'
import { ownProvider } from '../../model/user'
import { authService } from '../auth/authService'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { alert } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import type { ApiResponse } from '../core/http/response'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { createOnce } from '../core/records/createOnce'
import { res } from '../core/texts/texts'

const emptyPassword = () => ({ password: '', newPassword: '', confirmPassword: '' })

/** Controller for the sign-in data: password and mail address, or the provider of the account. */
export function accountController(back: () => void) {
  const { getEmail, getProvider, getUserName } = authPersistence
  const once = createOnce()
  const showMessage = (msg: string) => alert({ caption: res('SETTINGS.ACCOUNT'), msg })

  const account = reactive({
    provider: computed(() => (getProvider() === ownProvider ? '' : getProvider() ?? '')),
    hasPassword: computed(() => !!getUserName() && [ownProvider, '', null, undefined].includes(getProvider())),
    storedEmail: computed(() => getEmail() ?? ''),
    password: emptyPassword(),
    changePasswordError: '',
    /** The field to which `changePasswordError` belongs. */
    wrong: '',
    email: getEmail() ?? '',
    emailPassword: '',

    canChangePassword: () => Object.values(account.password).every(Boolean),

    async changePassword() {
      const { password } = account
      try {
        await underWait(() => once((requestKey) => authService.changePassword(password, requestKey), password))
        Object.assign(account, { password: emptyPassword(), changePasswordError: '', wrong: '' })
        back()
      } catch (failure) {
        const [field, [fault]] = Object.entries<string[]>((failure as ApiResponse).data?.ModelState ?? {})[0] ?? ['', [getMessageFromRes(failure)]]
        Object.assign(account, { changePasswordError: fault, wrong: field })
      }
    },

    /** Sends a mail with a link to choose a new password. */
    async lostMyPwd() {
      try {
        await underWait(() => authService.forgotPassword(account.storedEmail))
        showMessage(res('LOGIN.CHECKEMAIL'))
      } catch (failure) {
        showError(failure, { retry: account.lostMyPwd })
      }
    },

    enableApplyNewEmail: () => !!account.email && account.email.toLowerCase() !== account.storedEmail.toLowerCase(),

    async changeAccountEmail() {
      try {
        await underWait(() => authService.changeAccountEmail(account.email, account.emailPassword))
        account.emailPassword = ''
        showMessage(res('LOGIN.EMAILCHOK'))
      } catch (failure) {
        showError(failure)
      }
    },
  })
  return account
}
