import type * as v from 'valibot'
import { amount, flag, id, optionalNumber, record, requiredAmount, text, word } from '../record'

/** A payment on a document; a refund has a negative amount. The income with the same id is the same payment. */
export const paymentRecord = record({
  id: optionalNumber, amount: requiredAmount, paymentType: word(['cash', 'check', 'debit', 'stripe', 'paypal']),
  /** Sent only when the user chose a date; answers of the server have it as `paidOn`. */
  date: text(64), paidOn: text(64),
  /** False until the payment provider has confirmed the payment. */
  approved: flag,
  /** Paid by the client on top of the document's amount. */
  tipAmount: amount, feeAmount: amount,
  preferredStoreId: optionalNumber, stripeCardToken: text(255), requestKey: id,
})
export type Payment = v.InferOutput<typeof paymentRecord>

export enum TransactionKind { Payment = 0, Expense = 1 }

export const incomeRecord = record({
  id: optionalNumber, userId: id, name: text(256), typeId: optionalNumber,
  /** "credit" for what was paid by card or PayPal */
  type: text(32), amount, date: text(64), description: text(8192),
  projectId: optionalNumber, invoiceId: optionalNumber, clientId: optionalNumber, validated: flag,
  /** The money account that got the income, and a category from the same list as for expenses. */
  accountId: optionalNumber, categoryId: optionalNumber,
  /** The confirmation of an online payment; such an income can't be deleted. */
  code: text(255),
})
export type Income = v.InferOutput<typeof incomeRecord> & {
  projectName?: string | null, clientName?: string | null, accountName?: string | null
}

/** An income or an expense in a list. Where each has its own field, such as `value` and `amount`, read that of the expense first. */
export interface Transaction extends Pick<Income, 'name' | 'type' | 'amount' | 'date' | 'projectId' | 'invoiceId' | 'validated' | 'description'> {
  id: number
  typeId: TransactionKind
  value?: number | null
  paymentType?: string | null
  clientName?: string | null
  /** The document that was paid, or for which the money was spent. */
  projectName?: string | null
  accountName?: string | null
  expenseCategory?: string | null
  category?: string | null
  /** Status of the invoice that bills the expense. */
  status?: number | null
  statusModifiedOn?: string | null
  createdOn?: string | null
  assignee?: string | null
  owner?: string | null
  userId?: number | null
}
