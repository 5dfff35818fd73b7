import type { Payment } from '../../model/documents/payment'
import { findText, res } from '../core/texts/texts'

export type PaymentType = Payment['paymentType']

export const paymentTypeText = (type?: string | null) => (type && findText(`PAYMENT.TYPE.${type.toUpperCase()}`)) || ''

/** How a payment was made, or that its provider still has to confirm it. */
export const paymentLabel = ({ approved, paymentType }: Payment) => (approved ? paymentTypeText(paymentType) : res('PAYMENT.PENDING'))
