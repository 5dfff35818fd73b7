import type { Attachment } from '../../model/attachment'
import { waitStart } from '../core/dialogs/waits'

/** How long a page waits while no picture arrives, in milliseconds: it must be printable even if one never does. */
const longest = 8000

/** Makes a page that is to be printed wait until all its pictures are loaded. With `isWaiting` false, nothing waits. */
export function imageWaits(isWaiting = false) {
  const ends: (() => void)[] = []
  let timer: ReturnType<typeof setTimeout>
  /** Ends all waits later, unless another one starts or ends before. */
  function endLater() {
    clearTimeout(timer)
    timer = setTimeout(() => { for (const end of ends.splice(0)) end() }, longest)
  }
  function start() {
    if (!isWaiting) return
    ends.push(waitStart({ fullscreen: false }))
    endLater()
  }
  function stop() {
    ends.pop()?.()
    endLater()
  }

  /** Returns whether an attachment is a picture, which the page waits for. Files and videos don't count. */
  const waitForUpload = ({ ext, scrubId }: Attachment) => ext !== '.mp4' && (!ext || ext === '.jpg' || !!scrubId)
  /** Ends the wait for one picture, which was loaded or has failed. Does nothing for an attachment that the page doesn't wait for. */
  const stopGap = (attachment?: Attachment) => { if (!attachment || waitForUpload(attachment)) stop() }
  return { start, stop, stopGap, waitForUpload }
}
export type ImageWaits = ReturnType<typeof imageWaits>
