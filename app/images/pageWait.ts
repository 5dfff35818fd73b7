import type { Attachment } from '../../model/attachment'

/** What a page waits for before it is printed. */
export interface PageWait {
  start: () => void
  stop: () => void
  /** An entry of a list of attachments stands in the page. */
  stopGap?: (attachment: Attachment) => void
}
