import * as v from 'valibot'
import { toAmount, toCents } from '../cents'
import { flag, list, optionalNumber, oneOf, record, text } from '../record'

/** How the number in a document's `deposit` reads. */
export enum DepositMode { Percent = 0, Amount = 1 }

/** What follows the deposit: one payment, or the rows of the schedule and then the balance. */
export enum PaymentScheduleType { Full = 0, Split = 1 }

export const paymentScheduleDetailRecord = record({
  id: optionalNumber, name: text(255), amount: optionalNumber,
  // In the page only: covered by what is paid; ticked to be paid now
  paid: flag, checked: flag, checkReadOnly: flag,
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

/** Marks the rows that the money paid beyond the deposit covers. A small row can be covered before a larger one above it. */
export function markAlreadyPaidItems(rows: Rows, depositAmount: Amount, paid: Amount) {
  let rest = toCents(paid) - toCents(depositAmount)
  for (const row of rows) {
    const amount = toCents(row.amount)
    row.paid = amount !== 0 && amount <= rest
    if (row.paid) rest -= amount
  }
  return rows
}

/** What is still due on each row, when payments fill the rows from the top. Answers copies. */
export function scheduledPayments(rows: Rows, depositAmount: Amount, paid: Amount): Rows {
  let covered = toCents(paid) - toCents(depositAmount)
  return rows.flatMap((row) => {
    const amount = toCents(row.amount)
    const due = amount - Math.max(covered, 0)
    const isDue = covered <= 0 || due > 0
    covered -= amount
    return isDue ? [{ ...row, amount: toAmount(due) }] : []
  })
}
