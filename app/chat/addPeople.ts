import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AddPeople from './AddPeople.vue'
import type { ChatOptions } from './showChat'

/** Lets the user add colleagues to a channel, or to a new one together with `userId`. Returns the channel. */
export const showChatUserSelection = (conversation: Pick<ChatOptions, 'channelId' | 'userId'> = {}) =>
  askDialog<ChatOptions>(AddPeople, { title: res('CHAT.USERSELECTION'), props: { conversation } })
