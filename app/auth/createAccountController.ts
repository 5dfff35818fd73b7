import { broadcast } from '../core/events'
import { createAccount } from './accountActions'
import { accountForm, type AccountModel } from './accountForm'

interface CreateAccountOptions {
  /** The password is asked for once. */
  hideConfirmPassword?: boolean
  /** Told before the request goes out. */
  onCreateAccount?: (model: AccountModel) => void
}

/** The creation of an account, in its dialog or on a page of its own. */
export function createAccountController(model: AccountModel, close: () => void, options: CreateAccountOptions = {}) {
  const form = accountForm(model, async () => {
    if (options.hideConfirmPassword) model.confirmPassword = model.password
    options.onCreateAccount?.(model)
    await createAccount(model)
    Object.assign(model, { password: '', confirmPassword: '' })
  }, close)

  function signIn() {
    close()
    broadcast('show-log-in', { email: model.email, returnUrl: model.returnUrl, refresh: model.refresh })
  }

  return { form, signIn }
}
