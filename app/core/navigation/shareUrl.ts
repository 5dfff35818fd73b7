import { closeFooter } from '../dialogs/closeFooter'
import { showDialog } from '../dialogs/dialogs'
import ShareLinks from './ShareLinks.vue'
import { res } from '../texts/texts'

/** Offers a link to the sites where people share, and to copy it. */
export const shareUrl = ({ permalink = '' }: { permalink?: string } = {}) =>
  showDialog({ title: res('BD.SHARE'), model: { permalink }, content: ShareLinks, footer: closeFooter() })
