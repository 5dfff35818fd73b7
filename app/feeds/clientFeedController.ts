import { computed, nextTick, reactive, watch } from 'vue'
import type { Client } from '../../model/client'
import { canEditClient } from '../client/clientParts'
import { chatMessages } from '../chat/chatService'
import { messageThread } from '../chat/messageThread'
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

/** Controller of the feed of the current client. On the page that clients open by their link, only the id in that link is used. */
export function clientFeedController(props: Props, showNewest: () => void) {
  const { shareId } = props
  const clientId = computed(() => (props.client?.hasFeed ? props.client.id : undefined))
  const isActivated = computed(() => !!shareId || !!clientId.value)
  const place = () => (shareId ? { shareId } : { clientId: clientId.value })
  // Visitors who only read need no guest id, so none is requested.
  const userId = () => (isSignedIn() ? authPersistence.getUserId() : authPersistence.getGuestAuth())
  const thread = messageThread({
    userId,
    read: (take) => chatMessages.getMessages({ ...place(), take }),
    markRead: (lastId) => chatMessages.markAsReadOn(userId(), { ...place(), lastId }),
  })

  /** After opening the feed or writing a post, the next response scrolls to the newest post. */
  let wantsNewest = true
  async function load() {
    if (!await thread.load() || !wantsNewest) return
    wantsNewest = false
    await nextTick()
    showNewest()
  }
  const refresh = () => { if (isActivated.value) load().catch(() => {}) } // A background request: the next one follows soon.

  watch(clientId, () => {
    thread.clear()
    wantsNewest = true
    refresh()
  }, { immediate: true })
  on('feed-view/refresh', refresh)
  on('seen-again', refresh)

  async function begin(client: Client) {
    if (!client.email) await alert({ caption: res('FEED.TITLE'), msg: res('FEED.CLIENTEMAILREQUIRED') })
    try {
      await underWait(() => feedService.activateClientFeed(client.id))
      client.hasFeed = true
      await underWait(load)
    } catch (failure) {
      showError(failure, { retry: () => begin(client) })
    }
  }

  return reactive({
    thread,
    isActivated,
    /** Clients may post on the page that their link opens. */
    mayPost: computed(() => !!shareId || canEditClient(props.client)),
    activate: () => validateLogin(() => begin(props.client!)),
    async newPost() {
      // `isFeed` keeps an unsent post apart from an unsent private note about the same client.
      if (!await newPostDialog.show(shareId ? { channelShareId: shareId } : { ...place(), isFeed: true }, { title: res('FEED.TITLE') }, chatMessages)) return
      wantsNewest = true
      refresh()
    },
  })
}
