import type { Attachment } from '../../model/attachment'
import { waitStart } from '../core/dialogs/waits'

/** Clients must read and sign, and a page be printed, even when a picture never comes. */
const longest = 8000

/** Keeps a page that is printed waiting until every picture of it is there. Other pages wait for nothing. */
export function imageWaits(isWaiting = false) {
  const ends: (() => void)[] = []
  function start() {
    if (!isWaiting) return
    const end = waitStart({ fullscreen: false })
    ends.push(end)
    setTimeout(end, longest)
  }
  const stop = () => ends.pop()?.()

  /** Only pictures are waited for, not files and films. */
  const waitForUpload = ({ ext, scrubId }: Attachment) => ext !== '.mp4' && (!ext || ext === '.jpg' || !!scrubId)
  const stopGap = (attachment?: Attachment) => { if (!attachment || waitForUpload(attachment)) stop() }
  return { start, stop, stopGap, waitForUpload }
}
export type ImageWaits = ReturnType<typeof imageWaits>
