import { askDialog } from '../core/dialogs/dialogs'
import type { MessageProvider } from '../chat/chatService'
import NewPost from './NewPost.vue'

interface Options { title: string, sendBtnLabel?: string, extraClasses?: string }

/** Lets the user write a post or a note. `payload` says where it belongs: { clientId: 7 }. Returns whether it was sent. */
export const newPostDialog = {
  show: (payload: object, { title, sendBtnLabel, extraClasses }: Options, provider: MessageProvider) =>
    askDialog<true>(NewPost, { title, extraClasses, scrollFit: true, props: { payload, provider, sendBtnLabel } }),
}
