import { computed, nextTick, reactive, watch } from 'vue'
import type { Client } from '../../model/client'
import { chatMessages } from '../chat/chatService'
import { isUnread, messageThread } from '../chat/messageThread'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { alert } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { on } from '../core/events'
import { res } from '../core/texts/texts'
import { isSignedIn, validateLogin } from '../core/user/signedIn'
import { feedService } from './feedService'
import { newPostDialog } from './newPostDialog'

declare module '../core/events' {
  interface Events { 'feed-view/refresh': void }
}

interface Props { client?: Client, shareId?: string }

/** The feed of the client that is shown now; behind the client's own link it goes by that alone. */
export function clientFeedController(props: Props, reveal: (id: unknown) => void) {
  const shareId = computed(() => props.shareId ?? props.client?.shareId ?? undefined)
  // A visitor who only reads needs no name.
  const userId = () => (isSignedIn() ? authPersistence.getUserId() : authPersistence.getGuestAuth())
  const thread = messageThread({
    userId,
    read: (take) => chatMessages.getMessages({ shareId: shareId.value, take }),
    markRead: () => chatMessages.markAsReadOn(userId(), undefined, shareId.value),
  })

  /** Opens at the first post that is new to the reader, else at the last one. */
  async function load() {
    const isFirst = !thread.msgs
    if (!await thread.load() || !isFirst) return
    const start = thread.msgs?.find((message) => isUnread(message, thread.loggedUserId)) ?? thread.msgs?.at(-1)
    await nextTick()
    if (start) reveal(start.id)
  }
  const refresh = () => { if (shareId.value) load().catch(() => {}) } // A background request: the next one follows soon.

  watch(shareId, () => {
    thread.clear()
    refresh()
  }, { immediate: true })
  on('feed-view/refresh', refresh)

  async function begin(client: Client) {
    if (!client.email) await alert({ caption: res('FEED.TITLE'), msg: res('FEED.CLIENTEMAILREQUIRED') })
    try {
      client.shareId = (await underWait(() => feedService.activateClientFeed(client.id))).shareId
      await underWait(load)
    } catch (failure) {
      showError(failure, { retry: () => begin(client) })
    }
  }

  return reactive({
    thread,
    shareId,
    isActivated: computed(() => !!shareId.value),
    newPostAllowed: computed(() => !!props.client?.id),
    activate: () => validateLogin(() => begin(props.client!)),
    async newPost() {
      if (await newPostDialog.show({ channelShareId: shareId.value }, { title: res('FEED.TITLE') }, chatMessages)) refresh()
    },
  })
}
