import * as v from 'valibot'
import { id, number, record, text } from './record'

/** A picture, film, drawing or other file that belongs to a record. */
export const attachmentRecord = record({
  imageId: number,
  /** With its dot; a drawing has none. */
  ext: text(32),
  fileName: text(512), type: text(32),
  /** A drawing over the picture. */
  scrubId: number,
  comment: text(8192), projectId: id,
  /** Of a form's question: the group of its uploads. */
  refId: id,
})
export type Attachment = v.InferOutput<typeof attachmentRecord>
