import { askDialog } from '../core/dialogs/dialogs'
import type { MessageProvider } from '../chat/chatService'
import NewPost from './NewPost.vue'

interface Options { title: string, sendBtnLabel?: string, extraClasses?: string }

/** Writes a post or a note; answers whether it was sent. `payload` says where it goes: { clientId: 7 } */
export const newPostDialog = {
  show: (payload: object, { title, sendBtnLabel, extraClasses }: Options, provider: MessageProvider) =>
    askDialog<true>(NewPost, { title, extraClasses, scrollFit: true, props: { payload, provider, sendBtnLabel } }),
}
