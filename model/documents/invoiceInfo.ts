import * as v from 'valibot'
import { between, flag, list, number, oneOf, record, text } from '../record'
import { documentTemplateRecord } from './documentTemplate'
import { paymentRecord } from './payment'
import { ProjectStatus } from './projectStatus'

/** What the server keeps beside an estimate or invoice: when it is due, and what is paid. */
export const invoiceInfoRecord = record({
  id: number, name: text(512), status: oneOf(ProjectStatus), dueDays: between(0, 9999),
  template: v.nullish(documentTemplateRecord), isFrozen: flag,
  totalDue: number, balance: number,
  /** Oldest first. */
  payments: list(paymentRecord),
})
export type InvoiceInfo = v.InferOutput<typeof invoiceInfoRecord>
