import { broadcast } from '../core/events'
import { logIn } from './accountActions'
import { accountForm, type AccountModel } from './accountForm'

/** Controller of the sign-in dialog. */
export function signInController(model: AccountModel, close: () => void) {
  const form = accountForm(model, async () => {
    await logIn(model.email, model.password, model)
    model.password = ''
  }, close)

  function createAccount() {
    close()
    broadcast('show-create-account', { email: model.email, returnUrl: model.returnUrl, refresh: model.refresh })
  }

  return { form, createAccount }
}
