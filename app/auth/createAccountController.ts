import { broadcast } from '../core/events'
import { createAccount } from './accountActions'
import { accountForm, type AccountModel } from './accountForm'

interface CreateAccountOptions {
  /** Asks for the password only once. */
  hideConfirmPassword?: boolean
  /** Called before the request is sent. */
  onCreateAccount?: (model: AccountModel) => void
}

/** Controller for creating an account, in a dialog or on the landing page. */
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
