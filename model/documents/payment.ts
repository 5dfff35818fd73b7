import type * as v from 'valibot'
import { amount, flag, id, optionalNumber, record, requiredAmount, text, word } from '../record'

/** What is paid on a document; a refund has a negative amount. The income with the same id is the same payment. */
export const paymentRecord = record({
  id: optionalNumber, amount: requiredAmount, paymentType: word(['cash', 'check', 'debit', 'stripe', 'paypal']),
  /** Sent only when the user chose a date; lists tell it as `paidOn`. */
  date: text(64), paidOn: text(64),
  /** False while the provider hasn't confirmed it. */
  approved: flag,
  /** What the client paid beyond the document. */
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
  /** The money account that it went to, and one of the categories that expenses have, too. */
  accountId: optionalNumber, categoryId: optionalNumber,
  /** The confirmation of an online payment; such an income can't be deleted. */
  code: text(255),
})
export type Income = v.InferOutput<typeof incomeRecord> & {
  projectName?: string | null, clientName?: string | null, accountName?: string | null
}

/** An income or an expense as a row of a list; where both have a field, the expense's comes first. */
export interface Transaction extends Pick<Income, 'name' | 'type' | 'amount' | 'date' | 'projectId' | 'invoiceId' | 'validated' | 'description'> {
  id: number
  typeId: TransactionKind
  value?: number | null
  paymentType?: string | null
  clientName?: string | null
  /** Of the document that was paid, or for which it was spent. */
  projectName?: string | null
  accountName?: string | null
  expenseCategory?: string | null
  category?: string | null
  /** Of the invoice that bills it. */
  status?: number | null
  statusModifiedOn?: string | null
  createdOn?: string | null
  assignee?: string | null
  owner?: string | null
  userId?: number | null
}
