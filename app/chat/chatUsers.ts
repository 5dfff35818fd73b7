import { supportUserId } from '../../model/chat'
import { settings } from '../core/settings'
import { res } from '../core/texts/texts'

/** Who can always be asked, where the house has named their account. */
export const supportChatUser = { userId: supportUserId, isThere: !!settings.supportEmail, get userName() { return res('CHAT.SUPPORT') } }
