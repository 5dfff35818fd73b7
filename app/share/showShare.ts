import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import type { ShareOptions } from './shareOptions'
import ShareView from './ShareView.vue'

/** Handles the event "show-share": lets the user write to a client, or shows the link of a document. */
export function showShare(options: ShareOptions) {
  analyticsService.sendEvent1('share', 'share-url', 'estimate')
  analyticsService.sendEvent2('share-url')
  const title = res(options.showEmail ? 'QV.SEND' : 'QV.PERMALINK')
  askDialog(ShareView, { title, scrollOff: !!options.showEmail, props: { options } }).then(options.closeCallback)
}
