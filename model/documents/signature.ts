import * as v from 'valibot'
import { id, optionalNumber, record, text } from '../record'

/** A place for a signature under a document; signed once it has a `scrubId`. */
export const signatureRecord = record({
  /** The share id when the document has one. */
  projectId: id,
  /** "scrub-contractor" or "scrub-client" */
  type: text(32), imageId: optionalNumber, scrubId: optionalNumber,
})
export type Signature = v.InferOutput<typeof signatureRecord>
