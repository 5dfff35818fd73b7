import { showError } from '../core/dialogs/errors'

/** Who isn't signed in at the accounting service yet goes there; any other failure is shown. */
export function showAccountingError(failure: unknown) {
  const { status, data } = failure as { status?: number, data?: string }
  if (status === 302 && data) location.assign(data)
  else showError(failure)
}
