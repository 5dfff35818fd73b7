import * as v from 'valibot'
import { id, optionalNumber, record, text } from './record'

/** A picture, film, drawing or other file that belongs to a record. */
export const attachmentRecord = record({
  imageId: optionalNumber,
  /** File extension with its dot, such as ".jpg"; missing for drawings. */
  ext: text(32),
  fileName: text(512), type: text(32),
  /** Id of the drawing on top of the picture. */
  scrubId: optionalNumber,
  comment: text(8192), projectId: id,
  /** How a user has rotated the picture, in degrees. */
  rotation: optionalNumber,
  /** For a question in a form: the id that all its uploads share. */
  refId: id,
})
export type Attachment = v.InferOutput<typeof attachmentRecord>

export const isImage = ({ ext, type }: Attachment) => !ext || ext === '.jpg' || type === 'scrub'
export const isVideo = ({ ext }: Attachment) => ext === '.mp4'
/** Returns whether the picture viewer can show the attachment; all others open as files. */
export const isMedia = ({ ext, scrubId }: Attachment) => !!scrubId || !ext || ext === '.jpg' || ext === '.mp4'
