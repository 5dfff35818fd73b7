import { underWait } from '../core/dialogs/waits'
import { showError } from '../core/dialogs/errors'
import { res } from '../core/texts/texts'
import { expenseService } from './expenseService'

/** What stands on an uploaded receipt; nothing after a failure, which is shown. Whoever puts the wait away still gets it. */
export const readReceipt = (uploadId: number) =>
  underWait(() => expenseService.analyze(uploadId), { message: res('BD.THINKING'), canClose: true }).catch(showError)
