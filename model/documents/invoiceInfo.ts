import * as v from 'valibot'
import { between, flag, list, optionalNumber, oneOf, record, text } from '../record'
import { documentTemplateRecord } from './documentTemplate'
import { paymentRecord } from './payment'
import { ProjectStatus } from './projectStatus'

/** Due date and payments of an estimate or invoice, which are loaded separately from the document. */
export const invoiceInfoRecord = record({
  id: optionalNumber, name: text(512), status: oneOf(ProjectStatus), dueDays: between(0, 9999),
  template: v.nullish(documentTemplateRecord), isFrozen: flag,
  totalDue: optionalNumber, balance: optionalNumber,
  /** Oldest first. */
  payments: list(paymentRecord),
})
export type InvoiceInfo = v.InferOutput<typeof invoiceInfoRecord>
