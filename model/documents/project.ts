import * as v from 'valibot'
import { attachmentRecord } from '../attachment'
import { formElementRecord } from '../forms/formElement'
import { amount, flag, id, list, moment, optionalNumber, oneOf, record, text } from '../record'
import { documentTemplateRecord } from './documentTemplate'
import { DepositMode, paymentScheduleRecord } from './paymentSchedule'
import { ProjectStatus } from './projectStatus'
import { ProjectType } from './projectType'
import { shoppingItemRecord } from './shoppingItem'
import { signatureRecord } from './signature'
import { taxRecord } from './tax'

/** A document of any type: estimate, invoice, job, project, form, request. */
export const projectRecord = record({
  /** A number, or "new-estimate" and "new-invoice" before it exists. */
  id,
  /** Key of the link that opens the document without a sign-in. */
  shareId: text(64), isShared: flag,
  owned: flag, ownedSameTeam: flag, userId: id,
  typeId: oneOf(ProjectType), status: oneOf(ProjectStatus), statusModifiedOn: text(64),
  name: text(512), description: text(8192), customType: text(255),
  /** Version of the application that created the document. Older documents keep older rules for totals and payments. */
  appVersion: optionalNumber,
  currency: text(8), issueDate: moment,
  /** Time zone of the business. Estimates and invoices show their dates in it, to the business and to clients, on paper and in mails. */
  timeZone: text(64),
  images: list(attachmentRecord), items: list(shoppingItemRecord), design: v.nullish(formElementRecord),
  template: v.nullish(documentTemplateRecord), tax: v.nullish(taxRecord),
  /** The client; a frozen document shows the copy `frozenClientId`. */
  clientId: optionalNumber, frozenClientId: optionalNumber, propertyId: optionalNumber,
  /** The business in the header of the document. */
  showroomId: optionalNumber,
  /** -1 stands for no store. */
  preferredStoreId: optionalNumber,
  agendaId: optionalNumber, parentProjectId: optionalNumber, parentProjectName: text(512),
  assignee: id, assigneeUserName: text(512), assigneeGroupId: optionalNumber,
  /** The document was sent, printed or signed: an edit makes a new version. */
  isFrozen: flag,
  isTemplate: flag, isTask: flag, isInvoice: flag, isOrder: flag, isDeleted: flag,
  /** This version was sent, and edited since. */
  isReplaced: flag,
  /** About the newer version: it is still being edited, or the same client has got it under this link. */
  isBeingChanged: flag, nextShareId: text(64),
  /** `estimatedCost` is the total before discounts and taxes. */
  estimatedCost: optionalNumber, estimatedCostWithTax: optionalNumber,
  /** Lowest and highest total of a template whose prices vary. */
  estimatedCostLow: optionalNumber, estimatedCostHigh: optionalNumber,
  requestDeposit: flag, depositMode: oneOf(DepositMode), deposit: amount,
  /** `paidOnCreation` is the part of `paidAmount` that was paid on other documents, such as the estimate of an invoice. */
  paidAmount: optionalNumber, paidOnCreation: optionalNumber,
  paymentSchedule: v.nullish(paymentScheduleRecord), stripeAllowed: flag, paypalAllowed: flag,
  signRequired: flag, signContractor: v.nullish(signatureRecord), signClient: v.nullish(signatureRecord),
  enableContract: flag, contractId: optionalNumber, contract: text(65_536),
  votes: optionalNumber, owner: text(512), createdOn: text(64), createdOnDate: text(64),
  /** Internal data of the server, never sent back. */
  scene: v.nullish(v.unknown()),
  // Only in the page: the server is calculating prices; someone else's document is being copied
  priceDirty: flag, isCloningSharedToOwned: flag,
})
export type Project = v.InferOutput<typeof projectRecord>

/** A document in a list. */
export interface ProjectListEntry extends Pick<Project,
  'shareId' | 'typeId' | 'status' | 'statusModifiedOn' | 'name' | 'customType' | 'parentProjectId' | 'parentProjectName' |
  'isFrozen' | 'issueDate' | 'timeZone' | 'createdOn' | 'owner' | 'assigneeUserName' | 'clientId' | 'propertyId'
> {
  id: number
  clientName?: string | null
  image?: { imageId?: number | null, scrubId?: number | null } | null
  /** The total with discounts and taxes, as the document's page shows it. */
  estimatedCost?: number | null
  invoice?: { dueDays?: number | null } | null
  dueDate?: string | null
  /** Date and time. */
  createdOnDt?: string | null
  propertyAddress?: string | null
  /** For the jobs of a project: the planned time, which is the sum of the hours in the lines, or else the duration of the appointments. */
  totalSec?: number | null
  description?: string | null
}
