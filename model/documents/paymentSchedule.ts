import * as v from 'valibot'
import { flag, list, number, oneOf, record, text } from '../record'

/** How the number in a document's `deposit` reads. */
export enum DepositMode { Percent = 0, Amount = 1 }

/** What follows the deposit: one payment, or the rows of the schedule and then the balance. */
export enum PaymentScheduleType { Full = 0, Split = 1 }

export const paymentScheduleDetailRecord = record({
  id: number, name: text(255), amount: number,
  // In the page only: covered by what is paid; ticked to be paid now
  paid: flag, checked: flag, checkReadOnly: flag,
})
export type PaymentScheduleDetail = v.InferOutput<typeof paymentScheduleDetailRecord>

export const paymentScheduleRecord = record({
  typeId: oneOf(PaymentScheduleType), details: list(paymentScheduleDetailRecord),
  // In the page only: the balance is ticked to be paid now
  balanceChecked: flag, balanceAmount: number,
})
export type PaymentSchedule = v.InferOutput<typeof paymentScheduleRecord>
