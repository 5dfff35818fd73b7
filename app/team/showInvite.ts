import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import InviteContact from './InviteContact.vue'

/** Invites somebody into a business by mail or text message. Returns true if the invitation was sent. */
export const showInvite = (into: { businessId: number, /** The user owns the business. */ isOwner?: boolean }) =>
  askDialog<true>(InviteContact, { title: res('TEAM.INVITE'), props: into })
