import type { Attachment } from '../../model/attachment'
import { waitStart } from '../core/dialogs/waits'

/** Longest wait for a picture, in milliseconds: a page must be usable and printable even if a picture never arrives. */
const longest = 8000

/** Makes a page that is to be printed wait until all its pictures are loaded. With `isWaiting` false, nothing waits. */
export function imageWaits(isWaiting = false) {
  const ends: (() => void)[] = []
  function start() {
    if (!isWaiting) return
    const end = waitStart({ fullscreen: false })
    ends.push(end)
    setTimeout(end, longest)
  }
  const stop = () => ends.pop()?.()

  /** Returns whether an attachment is a picture, which the page waits for. Files and videos don't count. */
  const waitForUpload = ({ ext, scrubId }: Attachment) => ext !== '.mp4' && (!ext || ext === '.jpg' || !!scrubId)
  /** Ends the wait for one picture, which was loaded or has failed. Does nothing for an attachment that the page doesn't wait for. */
  const stopGap = (attachment?: Attachment) => { if (!attachment || waitForUpload(attachment)) stop() }
  return { start, stop, stopGap, waitForUpload }
}
export type ImageWaits = ReturnType<typeof imageWaits>
