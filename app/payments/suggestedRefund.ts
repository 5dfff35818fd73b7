import { toAmount, toCents } from '../../model/cents'
import type { InvoiceInfo } from '../../model/documents/invoiceInfo'
import type { PaymentType } from './paymentTypes'

/** Returns the amount of the newest payment of a type that wasn't refunded yet; undefined when there is none. */
export function suggestedRefund({ payments }: InvoiceInfo, type: PaymentType) {
  let passed = 0
  for (const payment of (payments ?? []).filter(({ approved, paymentType }) => approved && paymentType === type).reverse()) {
    // Fees and tips are not refunded.
    const cents = toCents(payment.amount) - toCents(payment.feeAmount) - toCents(payment.tipAmount)
    if (cents > 0 && passed === 0) return toAmount(cents)
    passed += cents
  }
  return undefined
}

/** Returns the type of the newest payment; cash when there is none. */
export const lastPaymentType = ({ payments }: InvoiceInfo): PaymentType =>
  payments?.findLast(({ amount, paymentType }) => amount > 0 && paymentType)?.paymentType ?? 'cash'
