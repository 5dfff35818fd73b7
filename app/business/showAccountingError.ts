import { showError } from '../core/dialogs/errors'

/** If the user isn't signed in at the accounting service (302), opens its sign-in page. Shows any other failure. */
export function showAccountingError(failure: unknown) {
  const { status, data } = failure as { status?: number, data?: string }
  if (status === 302 && data) location.assign(data)
  else showError(failure)
}
