import { toAmount, toCents } from '../../model/cents'
import type { InvoiceInfo } from '../../model/documents/invoiceInfo'
import type { PaymentType } from './paymentTypes'

/** The newest payment of a type that later refunds have not given back; nothing when there is none. */
export function suggestedRefund({ payments }: InvoiceInfo, type: PaymentType) {
  let passed = 0
  for (const payment of (payments ?? []).filter(({ approved, paymentType }) => approved && paymentType === type).reverse()) {
    // Fees and tips stay where they are.
    const cents = toCents(payment.amount) - toCents(payment.feeAmount) - toCents(payment.tipAmount)
    if (cents > 0 && passed === 0) return toAmount(cents)
    passed += cents
  }
  return undefined
}

/** How the newest payment was made. */
export const lastPaymentType = ({ payments }: InvoiceInfo): PaymentType =>
  payments?.findLast(({ amount, paymentType }) => amount > 0 && paymentType)?.paymentType ?? 'cash'
