import { toAmount, toCents } from '../../model/cents'
import type { InvoiceInfo } from '../../model/documents/invoiceInfo'
import type { Income } from '../../model/documents/payment'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { money } from '../controls/display/money'
import { confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { res, sentence } from '../core/texts/texts'
import { invoiceService } from '../documents/invoiceService'

/** Asks whether to add a payment that is `excess` more than the balance of a document. */
export const confirmOverpayment = (excess: number, reason = '') => confirm({
  caption: res('PAYMENT.PAYMENT'), msg: reason + sentence('PAYMENT.TOOMUCH', money(excess)), yesText: 'PAYMENT.ADDPAYMENT', noText: 'QV.CANCEL',
})

/** Asks the user if an income that doesn't count yet is more than the balance of its document. Resolves to whether it can be added. */
export async function confirmBalance({ projectId, amount }: Pick<Income, 'projectId' | 'amount'>) {
  if (!projectId || toCents(amount) <= 0) return true
  // If the request fails, saving fails, too, and shows why.
  const { status, totalDue, balance } = await underWait(() => invoiceService.getInvoice(projectId)).catch((): InvoiceInfo => ({}))
  const excess = toCents(amount) - toCents(balance)
  // A project has no balance. After a deposit of the whole price, an invoice is paid although nothing was due.
  const hasBalance = totalDue || status === ProjectStatus.Paid
  return !hasBalance || excess <= 0 || confirmOverpayment(toAmount(excess))
}
