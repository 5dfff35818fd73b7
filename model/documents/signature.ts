import * as v from 'valibot'
import { id, optionalNumber, record, text } from '../record'
import { ProjectStatus } from './projectStatus'

/** A place for a signature under a document; signed once it has a `scrubId`. */
export const signatureRecord = record({
  /** The share id when the document has one. */
  projectId: id,
  /** "scrub-contractor" or "scrub-client" */
  type: text(32), imageId: optionalNumber, scrubId: optionalNumber,
})
export type Signature = v.InferOutput<typeof signatureRecord>

const { Pending, Sent, Viewed, Bidded, Accepted, Paid, Unpaid, DepositPaid, Overdue } = ProjectStatus
const signable: unknown[] = [Pending, Sent, Viewed, Bidded, Accepted, Paid, Unpaid, DepositPaid, Overdue]
/** Returns whether the client may sign. This includes overdue invoices: a client who is asked to sign can't pay without a signature. */
export const isSignable = ({ status }: { status?: ProjectStatus | null }) => signable.includes(status)
