import * as v from 'valibot'
import { toAmount, toCents } from '../cents'
import { flag, list, optionalNumber, oneOf, record, text } from '../record'

/** Whether a document's `deposit` is a percentage or an amount. */
export enum DepositMode { Percent = 0, Amount = 1 }

/** Payments after the deposit: a single one, or the rows of the schedule and then the balance. */
export enum PaymentScheduleType { Full = 0, Split = 1 }

export const paymentScheduleDetailRecord = record({
  id: optionalNumber, name: text(255), amount: optionalNumber,
  // Only in the page: whether the row is paid, or else what is left of it; whether the client ticked it to pay now
  paid: flag, due: optionalNumber, checked: flag, checkReadOnly: flag,
})
export type PaymentScheduleDetail = v.InferOutput<typeof paymentScheduleDetailRecord>

export const paymentScheduleRecord = record({
  typeId: oneOf(PaymentScheduleType), details: list(paymentScheduleDetailRecord),
  // Only in the page: whether the client ticked the balance to pay now
  balanceChecked: flag, balanceAmount: optionalNumber,
})
export type PaymentSchedule = v.InferOutput<typeof paymentScheduleRecord>

type Rows = PaymentScheduleDetail[]
type Amount = number | null | undefined

/** Sets `paid` and `due` of each row. The money paid beyond the deposit covers the rows from the top. */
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

/**
 * Cuts the rows off after `left` cents: the document may have become smaller since they were written, and must not ask for more than its
 * total.
 */
export const rowsWithin = (rows: Rows, left: number): Rows => rows.flatMap((row) => {
  if (left <= 0) return []
  const amount = Math.min(toCents(row.amount), left)
  left -= amount
  return { ...row, amount: toAmount(amount) }
})

/** Returns copies of the rows that aren't fully paid, with what is still due as their amount. */
export const scheduledPayments = (rows: Rows, depositAmount: Amount, paid: Amount): Rows =>
  markAlreadyPaidItems(rows.map((row) => ({ ...row })), depositAmount, paid)
    .filter((row) => !row.paid).map((row) => ({ ...row, amount: row.due }))
