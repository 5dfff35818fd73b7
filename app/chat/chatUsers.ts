import { supportUserId } from '../../model/chat'
import { settings } from '../core/settings'
import { res } from '../core/texts/texts'

/** The support account. It can be reached if the settings of the server name its address. */
export const supportChatUser = { userId: supportUserId, isThere: !!settings.supportEmail, get userName() { return res('CHAT.SUPPORT') } }
