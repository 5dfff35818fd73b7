import * as v from 'valibot'
import { attachmentRecord } from '../attachment'
import { formElementRecord } from '../forms/formElement'
import { amount, flag, id, list, optionalNumber, oneOf, record, text } from '../record'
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
  /** Opens it without a sign-in. */
  shareId: text(64), isShared: flag,
  owned: flag, ownedSameTeam: flag, userId: id,
  typeId: oneOf(ProjectType), status: oneOf(ProjectStatus), statusModifiedOn: text(64),
  name: text(512), description: text(8192), customType: text(255),
  /** The version that made it; older ones count and pay by older rules. */
  appVersion: optionalNumber,
  currency: text(8), issueDate: text(64),
  /** Of the business, for readers outside: they read the days that its paper and mails tell. */
  timeZone: text(64),
  images: list(attachmentRecord), items: list(shoppingItemRecord), design: v.nullish(formElementRecord),
  template: v.nullish(documentTemplateRecord), tax: v.nullish(taxRecord),
  /** The client; a frozen document shows the copy `frozenClientId`. */
  clientId: optionalNumber, frozenClientId: optionalNumber, propertyId: optionalNumber,
  /** The business in its header. */
  showroomId: optionalNumber,
  /** -1: none */
  preferredStoreId: optionalNumber,
  agendaId: optionalNumber, parentProjectId: optionalNumber, parentProjectName: text(512),
  assignee: id, assigneeUserName: text(512), assigneeGroupId: optionalNumber,
  /** Sent, printed or signed: it changes no more, an edit makes a new version. */
  isFrozen: flag,
  isTemplate: flag, isTask: flag, isInvoice: flag, isOrder: flag, isDeleted: flag,
  /** What is shown was sent, and edited since. */
  isReplaced: flag,
  /** Of what took its place: the business still writes it, or the same client has it by this link. */
  isBeingChanged: flag, nextShareId: text(64),
  /** Before discounts and taxes. */
  estimatedCost: optionalNumber, estimatedCostWithTax: optionalNumber,
  /** Of a template whose prices vary. */
  estimatedCostLow: optionalNumber, estimatedCostHigh: optionalNumber,
  requestDeposit: flag, depositMode: oneOf(DepositMode), deposit: amount,
  /** `paidOnCreation`: what was paid already when it was made. */
  paidAmount: optionalNumber, paidOnCreation: optionalNumber,
  paymentSchedule: v.nullish(paymentScheduleRecord), stripeAllowed: flag, paypalAllowed: flag,
  signRequired: flag, signContractor: v.nullish(signatureRecord), signClient: v.nullish(signatureRecord),
  enableContract: flag, contractId: optionalNumber, contract: text(65_536),
  votes: optionalNumber, owner: text(512), createdOn: text(64), createdOnDate: text(64),
  /** The server's own, never sent back. */
  scene: v.nullish(v.unknown()),
  // In the page only: the server computes prices; a copy is being made of someone else's document
  priceDirty: flag, isCloningSharedToOwned: flag,
})
export type Project = v.InferOutput<typeof projectRecord>

/** A document as lists tell it. */
export interface ProjectListEntry extends Pick<Project,
  'shareId' | 'typeId' | 'status' | 'statusModifiedOn' | 'name' | 'customType' | 'parentProjectId' | 'parentProjectName' |
  'isFrozen' | 'issueDate' | 'createdOn' | 'owner' | 'assigneeUserName' | 'clientId' | 'propertyId'
> {
  id: number
  clientName?: string | null
  image?: { imageId?: number | null, scrubId?: number | null } | null
  /** The total of its page, with discounts and taxes. */
  estimatedCost?: number | null
  invoice?: { dueDays?: number | null } | null
  dueDate?: string | null
  /** With the time. */
  createdOnDt?: string | null
  propertyAddress?: string | null
  /** Of the jobs of a project: their lines that are counted in hours. */
  totalSec?: number | null
  description?: string | null
}
