import { analyticsService } from '../core/device/analytics'
import { showDialog } from '../core/dialogs/dialogs'
import { h } from 'vue'
import { res } from '../core/texts/texts'
import type { ShareOptions } from './shareOptions'
import ShareView from './ShareView.vue'

/** The answer to the event "show-share": writes to a client, or shows the link of a document. */
export function showShare(options: ShareOptions) {
  analyticsService.sendEvent1('share', 'share-url', 'estimate')
  analyticsService.sendEvent2('share-url')
  showDialog({
    title: res(options.showEmail ? 'QV.SEND' : 'QV.PERMALINK'), scrollOff: !!options.showEmail,
    content: () => h(ShareView, { options }), onClosed: options.closeCallback,
  })
}
