import * as v from 'valibot'
import { toAmount, toCents } from '../cents'
import { flag, list, optionalNumber, oneOf, record, text } from '../record'

/** How the number in a document's `deposit` reads. */
export enum DepositMode { Percent = 0, Amount = 1 }

/** What follows the deposit: one payment, or the rows of the schedule and then the balance. */
export enum PaymentScheduleType { Full = 0, Split = 1 }

export const paymentScheduleDetailRecord = record({
  id: optionalNumber, name: text(255), amount: optionalNumber,
  // In the page only: covered by what is paid, else what is left of it; ticked to be paid now
  paid: flag, due: optionalNumber, checked: flag, checkReadOnly: flag,
})
export type PaymentScheduleDetail = v.InferOutput<typeof paymentScheduleDetailRecord>

export const paymentScheduleRecord = record({
  typeId: oneOf(PaymentScheduleType), details: list(paymentScheduleDetailRecord),
  // In the page only: the balance is ticked to be paid now
  balanceChecked: flag, balanceAmount: optionalNumber,
})
export type PaymentSchedule = v.InferOutput<typeof paymentScheduleRecord>

type Rows = PaymentScheduleDetail[]
type Amount = number | null | undefined

/** Marks what is paid of each row, and what is left of it: the money beyond the deposit fills the rows from the top. */
export function markAlreadyPaidItems(rows: Rows, depositAmount: Amount, paid: Amount) {
  let covered = Math.max(toCents(paid) - toCents(depositAmount), 0)
  for (const row of rows) {
    const amount = toCents(row.amount)
    const due = Math.max(amount - covered, 0)
    Object.assign(row, { due: toAmount(due), paid: amount > 0 && !due })
    covered -= amount - due
  }
  return rows
}

/** The rows as far as `left` cents go: a document that became smaller since they were written would ask for more than its total. */
export const rowsWithin = (rows: Rows, left: number): Rows => rows.flatMap((row) => {
  if (left <= 0) return []
  const amount = Math.min(toCents(row.amount), left)
  left -= amount
  return { ...row, amount: toAmount(amount) }
})

/** The rows on which something is still due, with that amount. Answers copies. */
export const scheduledPayments = (rows: Rows, depositAmount: Amount, paid: Amount): Rows =>
  markAlreadyPaidItems(rows.map((row) => ({ ...row })), depositAmount, paid)
    .filter((row) => !row.paid).map((row) => ({ ...row, amount: row.due }))
