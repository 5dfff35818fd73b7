import * as v from 'valibot'
import { between, flag, id, list, optionalNumber, oneOf, record, text } from '../record'
import { ProjectStatus } from './projectStatus'

/** A recipient of a request for proposal: an email address or a business. */
export const bidRecipientRecord = record({
  id: optionalNumber, email: text(255), businessId: optionalNumber, businessName: text(512),
  // Written by the server alone
  notifiedOn: text(64), status: oneOf(ProjectStatus), statusModifiedOn: text(64), bidPrice: optionalNumber, responseShareId: text(64),
})
export type BidRecipient = v.InferOutput<typeof bidRecipientRecord>

export const bidRequestInfoRecord = record({
  projectId: id, requests: list(bidRecipientRecord),
  /** Local businesses get the request, too. */
  autoBid: flag,
  /** Number of days in which bids can be sent. */
  limitDays: between(0, 9999),
})
export type BidRequestInfo = v.InferOutput<typeof bidRequestInfoRecord>
