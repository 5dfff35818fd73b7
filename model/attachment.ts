import * as v from 'valibot'
import { id, optionalNumber, record, text } from './record'

/** A picture, film, drawing or other file that belongs to a record. */
export const attachmentRecord = record({
  imageId: optionalNumber,
  /** With its dot; a drawing has none. */
  ext: text(32),
  fileName: text(512), type: text(32),
  /** A drawing over the picture. */
  scrubId: optionalNumber,
  comment: text(8192), projectId: id,
  /** Of a form's question: the group of its uploads. */
  refId: id,
})
export type Attachment = v.InferOutput<typeof attachmentRecord>

export const isImage = ({ ext, type }: Attachment) => !ext || ext === '.jpg' || type === 'scrub'
export const isVideo = ({ ext }: Attachment) => ext === '.mp4'
/** What the picture viewer shows; everything else is a file to open. */
export const isMedia = ({ ext, scrubId }: Attachment) => !!scrubId || !ext || ext === '.jpg' || ext === '.mp4'
