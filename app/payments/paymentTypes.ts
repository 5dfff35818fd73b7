import type { Payment } from '../../model/documents/payment'
import { findText, res } from '../core/texts/texts'

export type PaymentType = Payment['paymentType']

export const paymentTypeText = (type?: string | null) => (type && findText(`PAYMENT.TYPE.${type.toUpperCase()}`)) || ''

/** Returns the type of a payment, or "pending" while the provider has not confirmed it. */
export const paymentLabel = ({ approved, paymentType }: Payment) => (approved ? paymentTypeText(paymentType) : res('PAYMENT.PENDING'))
