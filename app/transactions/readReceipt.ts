import { underWait } from '../core/dialogs/waits'
import { showError } from '../core/dialogs/errors'
import { res } from '../core/texts/texts'
import { expenseService } from './expenseService'

/** Reads an uploaded receipt. Returns nothing after a failure, which is shown. The user can close the waiting message without canceling. */
export const readReceipt = (uploadId: number) =>
  underWait(() => expenseService.analyze(uploadId), { message: res('BD.THINKING'), canClose: true }).catch(showError)
