import type { Attachment } from '../../model/attachment'

/** Makes a page wait for its pictures before it is printed. */
export interface PageWait {
  start: () => void
  stop: () => void
  /** Ends the wait for an entry of a list of attachments to appear on the page. */
  stopGap?: (attachment: Attachment) => void
}
