import type { Attachment } from '../../model/attachment'
import { waitStart } from '../core/dialogs/waits'

/** Keeps a page that is printed waiting until every picture of it is there. Other pages wait for nothing. */
export function imageWaits(isWaiting = false) {
  const ends: (() => void)[] = []
  const start = () => { if (isWaiting) ends.push(waitStart({ fullscreen: false })) }
  const stop = () => ends.pop()?.()

  /** Files and films hold nobody up. */
  const waitForUpload = ({ ext, scrubId }: Attachment) => ext !== '.mp4' && (!ext || ext === '.jpg' || !!scrubId)
  const stopGap = (attachment?: Attachment) => { if (!attachment || waitForUpload(attachment)) stop() }
  return { start, stop, startGap: start, stopGap, waitForUpload }
}
export type ImageWaits = ReturnType<typeof imageWaits>
