import type { InvoiceInfo } from '../../model/documents/invoiceInfo'
import type { Payment } from '../../model/documents/payment'
import { http } from '../core/http/http'
import { preferredStoreId } from './preferredStore'

type Id = number | string

/** `redirectUrl`: where the payer approves the payment. */
export interface PaymentAnswer { confirmationId?: string, redirectUrl?: string }

/** What the server keeps beside estimates and invoices: when they are due, and what is paid. */
export const invoiceService = {
  getInvoice: (id: Id) => http.get<InvoiceInfo>(`invoice/${id}`, { preferredStoreId: preferredStoreId() }),
  updateInvoice: (invoice: InvoiceInfo) => http.put<InvoiceInfo>(`invoice/${invoice.id}`, invoice),
  /** Tried again with the same `requestKey`, it is charged once. */
  addPayment: (id: Id, payment: Payment, requestKey: string) =>
    http.post<PaymentAnswer>(`payment/${id}`, { ...payment, preferredStoreId: preferredStoreId(), requestKey }, { requestKey }),
  /** `amount`: what is given back. */
  addRefund: (id: Id, refund: Payment, requestKey: string) =>
    invoiceService.addPayment(id, { ...refund, amount: -Math.abs(refund.amount) }, requestKey),
  /** Completes a payment that its payer has approved with the provider. */
  updatePayment: (id: Id, payment: { id: string, payerId?: string, paymentId?: string }) =>
    http.put<PaymentAnswer>(`payment/${id}`, payment),
  getCardKey: () => http.get<{ stripePublicKey: string }>('stripe'),
  calcConvenienceFee: (request: { userId: Id | null | undefined, paymentType: 'stripe' | 'paypal', amount: number }) =>
    http.post<{ tipAmount?: number | null, amount: number, feeAmount?: number | null }>('conveniencefee', { tipAmount: null, ...request }),
}
