import type * as v from 'valibot'
import { toAmount, whole } from './cents'
import type { Transaction } from './documents/payment'
import type { Tax, TaxDetail } from './documents/tax'
import { between, flag, id, list, moment, optionalNumber, part, record, text, word } from './record'
import { roundMoney } from './money'

/** A credit note is money that comes back. PAYMENT.TYPE.CASH is the text of "cash". */
export const paymentTypes = ['cash', 'check', 'debit', 'credit', 'creditnote'] as const

/** What an expense took of one tax stands beside its rate. */
const expenseTaxRecord = record({
  details: list(record({ enable: flag, name: text(128), rate: between(0, 99_999.9999), value: optionalNumber })),
})

export const expenseRecord = record({
  id, userId: id, name: text(256), date: moment, value: between(0, 9_999_999.99), beforeTaxes: between(0, 9_999_999.99),
  tax: part(expenseTaxRecord), accountId: optionalNumber, expenseCategoryId: optionalNumber,
  projectId: optionalNumber, clientId: optionalNumber,
  paymentType: part(word(paymentTypes)), description: text(8192), validated: flag,
  /** The invoice that bills it. */
  invoiceId: optionalNumber, createdOn: text(32),
})
export type Expense = v.InferOutput<typeof expenseRecord> & {
  status?: number | null, statusModifiedOn?: string | null
  accountName?: string | null, projectName?: string | null, clientName?: string | null
}

export const categoryRecord = record({ id: optionalNumber, name: text(128) })
export type ExpenseCategory = v.InferOutput<typeof categoryRecord>
/** By which lists ask for what has no category. */
export const noCategory = -1

/** Where money lies: a bank account, a cash box. */
export const transactionAccountRecord = record({
  id: optionalNumber, name: text(255), disabled: flag, openingBalance: between(0, 99_999_999.99), openingBalanceDate: moment,
})
export type TransactionAccount = v.InferOutput<typeof transactionAccountRecord>

/** What was read from the photo of a receipt; what isn't sure is left out. */
export interface ReceiptAnalysis { name?: string, code?: string, date?: string, grandTotal?: number }

const counts = ({ enable, rate }: TaxDetail) => !!enable && !!rate
type Amounts = (TaxDetail & { value?: number | null })[]

/** The taxes of an expense, to whole cents. `details` get what each of them takes. */
export const expenseTaxes = (tax?: Pick<Tax, 'details'> | null) => {
  const details = (tax?.details ?? []) as Amounts
  /** From the amount before taxes to what was paid. */
  function calc(base: number) {
    for (const detail of details.filter(counts)) detail.value = toAmount(whole(base * detail.rate!))
    return roundMoney(details.filter(counts).reduce((total, { value }) => total + value!, base))
  }
  /** From what was paid to the amount before taxes. */
  function calcReverse(amount: number) {
    const rate = details.filter(counts).reduce((sum, detail) => sum + detail.rate!, 0)
    const base = roundMoney(amount - toAmount(whole(amount / (1 + rate / 100) * rate)))
    calc(base)
    return base
  }
  return { calc, calcReverse }
}

/** Returns the price of an expense on an invoice: without the taxes that the invoice adds itself, so that clients don't pay them twice. */
export const billedAmount = (amount: number, taxes: Pick<Amounts[number], 'name' | 'value'>[], invoice?: Pick<Tax, 'details'> | null) =>
  roundMoney(taxes.filter(({ name }) => invoice?.details?.some((added) => counts(added) && added.name === name))
    .reduce((left, { value }) => left - (value ?? 0), amount))

/** What counts: what the business has confirmed. A credit note subtracts. */
export const countedAmount = ({ validated, value, amount, paymentType }: Transaction) =>
  (validated ? (value ?? amount ?? 0) * (paymentType === 'creditnote' ? -1 : 1) : 0)

/** What is asked of the bank: whether the business is linked, or what has been booked. */
export enum BankSyncMode { ConnectOnly = 0, SyncLastTransactions = 1 }

export interface BankSyncStatus {
  linked?: boolean
  /** Opens the provider's window. */
  linkToken?: string
  /** Owners and accountants alone may. */
  userNotAllowed?: boolean
  /** The bank wants the user to sign in again. */
  loginRequired?: boolean
  notAllowed?: boolean
}
