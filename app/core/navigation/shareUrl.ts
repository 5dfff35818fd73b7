import { askDialog } from '../dialogs/dialogs'
import { res } from '../texts/texts'
import ShareLinks from './ShareLinks.vue'

/** Offers a link to the sites where people share, and to copy it. */
export const shareUrl = ({ permalink = '' }: { permalink?: string } = {}) =>
  askDialog(ShareLinks, { title: res('BD.SHARE'), closeLabel: 'QV.CLOSE', props: { permalink } })
