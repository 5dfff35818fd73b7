import type * as v from 'valibot'
import { roundCents, toAmount } from './cents'
import type { Transaction } from './documents/payment'
import type { Tax, TaxDetail } from './documents/tax'
import { between, flag, id, list, moment, optionalNumber, part, record, text, word } from './record'
import { roundMoney } from './money'

/** Ways to pay an expense; a credit note is money that comes back. The label of "cash" is the text PAYMENT.TYPE.CASH. */
export const paymentTypes = ['cash', 'check', 'debit', 'credit', 'creditnote'] as const

/** The taxes of an expense; `value` is the amount of each tax. */
const expenseTaxRecord = record({
  details: list(record({ enable: flag, name: text(128), rate: between(0, 99_999.9999), value: optionalNumber })),
})

export const expenseRecord = record({
  id, userId: id, name: text(256), date: moment, value: between(0, 9_999_999.99), beforeTaxes: between(0, 9_999_999.99),
  tax: part(expenseTaxRecord), accountId: optionalNumber, expenseCategoryId: optionalNumber,
  projectId: optionalNumber, clientId: optionalNumber,
  paymentType: part(word(paymentTypes)), description: text(8192), validated: flag,
  /** The invoice that bills the expense. */
  invoiceId: optionalNumber, createdOn: text(32),
})
export type Expense = v.InferOutput<typeof expenseRecord> & {
  status?: number | null, statusModifiedOn?: string | null
  accountName?: string | null, projectName?: string | null, clientName?: string | null
}

export const categoryRecord = record({ id: optionalNumber, name: text(128) })
export type ExpenseCategory = v.InferOutput<typeof categoryRecord>
/** Filters lists for records without a category. */
export const noCategory = -1

/** A money account, such as a bank account or a cash box. */
export const transactionAccountRecord = record({
  id: optionalNumber, name: text(255), disabled: flag, openingBalance: between(0, 99_999_999.99), openingBalanceDate: moment,
})
export type TransactionAccount = v.InferOutput<typeof transactionAccountRecord>

/** What was read from the photo of a receipt; uncertain values are left out. */
export interface ReceiptAnalysis { name?: string, code?: string, date?: string, grandTotal?: number }

const counts = ({ enable, rate }: TaxDetail) => !!enable && !!rate
type Amounts = (TaxDetail & { value?: number | null })[]

/** Calculates the taxes of an expense in whole cents, and writes the amount of each tax into `details`. */
export const expenseTaxes = (tax?: Pick<Tax, 'details'> | null) => {
  const details = (tax?.details ?? []) as Amounts
  /** Returns the total for an amount before taxes. */
  function calc(base: number) {
    for (const detail of details.filter(counts)) detail.value = toAmount(roundCents(base * detail.rate!))
    return roundMoney(details.filter(counts).reduce((total, { value }) => total + value!, base))
  }
  /** Returns the amount before taxes for a total. */
  function calcReverse(amount: number) {
    const rate = details.filter(counts).reduce((sum, detail) => sum + detail.rate!, 0)
    const base = roundMoney(amount - toAmount(roundCents(amount / (1 + rate / 100) * rate)))
    calc(base)
    return base
  }
  return { calc, calcReverse }
}

/** Returns the amount before taxes. If the typed one leads to the amount paid, it stays: a calculated one can differ by a cent. */
export function beforeTaxesOf({ tax, value, beforeTaxes }: Pick<Expense, 'tax' | 'value' | 'beforeTaxes'>) {
  const { calc, calcReverse } = expenseTaxes(tax)
  const typed = beforeTaxes ?? 0
  return calc(typed) === value ? typed : calcReverse(value ?? 0)
}

/**
 * Returns the price of an expense on an invoice: without the taxes that the invoice adds itself, so that clients don't pay them twice.
 * A tax that was renamed since, such as "GST" to "GST 12345 RT0001", is found by its rate. Each tax of the invoice replaces one tax of the
 * receipt: two taxes can have the same rate. A credit note has a negative price.
 */
export function billedAmount({ value, tax, paymentType }: Pick<Expense, 'value' | 'tax' | 'paymentType'>, invoice?: Pick<Tax, 'details'> | null) {
  const paid = new Set(((tax?.details ?? []) as Amounts).filter(counts))
  const added = new Set(invoice?.details?.filter(counts))
  let amount = value ?? 0
  for (const field of ['name', 'rate'] as const) {
    for (const own of added) {
      const same = [...paid].find((tax) => tax[field] && tax[field] === own[field])
      if (!same) continue
      amount -= same.value ?? 0
      paid.delete(same)
      added.delete(own)
    }
  }
  amount = roundMoney(amount)
  return paymentType === 'creditnote' && amount ? -amount : amount
}

/** Returns what a transaction adds to a total: 0 until the business has confirmed it, a negative amount for a credit note. */
export const countedAmount = ({ validated, value, amount, paymentType }: Transaction) =>
  (validated ? (value ?? amount ?? 0) * (paymentType === 'creditnote' ? -1 : 1) : 0)

/** Whether to check only the connection to the bank, or also to fetch the latest transactions. */
export enum BankSyncMode { ConnectOnly = 0, SyncLastTransactions = 1 }

export interface BankSyncStatus {
  linked?: boolean
  /** Token that opens the window of the bank provider. */
  linkToken?: string
  /** The user's role may not connect banks: only owners and accountants may. */
  userNotAllowed?: boolean
  /** The bank wants the user to sign in again. */
  loginRequired?: boolean
  /** The server has no connection to banks. */
  notAllowed?: boolean
}
