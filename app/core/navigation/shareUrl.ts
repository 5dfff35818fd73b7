import { askDialog } from '../dialogs/dialogs'
import { res } from '../texts/texts'
import ShareLinks from './ShareLinks.vue'

/** Opens a dialog to copy a link or to share it on social networks. */
export const shareUrl = ({ permalink = '' }: { permalink?: string } = {}) =>
  askDialog(ShareLinks, { title: res('BD.SHARE'), closeLabel: 'QV.CLOSE', props: { permalink } })
