import * as v from 'valibot'
import { between, flag, id, list, optionalNumber, oneOf, record, text } from '../record'
import { ProjectStatus } from './projectStatus'

/** Whom a request for proposal goes to, by address or by business. */
export const bidRecipientRecord = record({
  id: optionalNumber, email: text(255), businessId: optionalNumber, businessName: text(512),
  // Written by the server alone
  notifiedOn: text(64), status: oneOf(ProjectStatus), statusModifiedOn: text(64), bidPrice: optionalNumber, responseShareId: text(64),
})
export type BidRecipient = v.InferOutput<typeof bidRecipientRecord>

export const bidRequestInfoRecord = record({
  projectId: id, requests: list(bidRecipientRecord),
  /** Local businesses are asked, too. */
  autoBid: flag,
  /** Days in which bids are taken. */
  limitDays: between(0, 9999),
})
export type BidRequestInfo = v.InferOutput<typeof bidRequestInfoRecord>
