import { onScopeDispose, reactive } from 'vue'
import type { Showroom } from '../../model/business'
import type { Client } from '../../model/client'
import { showroomService } from '../business/showroomService'
import { clientService } from '../client/clientService'
import { showError } from '../core/dialogs/errors'
import { broadcast, on } from '../core/events'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { addressParams } from '../core/navigation/addressParams'
import { navigateTo } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { newestOnly } from '../core/records/newestOnly'
import { clientFeedShare } from './clientFeedShare'

/** Controller of the feed of a client. The business opens it by the client's id, the client by the link they received. */
export function feedController() {
  const { clientId, shareId } = addressParams()
  useScreen({ title: 'FEED.TITLE', back: () => navigateTo(clientId ? `client/${clientId}` : 'home') })
  const ask = newestOnly()

  const view = reactive({
    shareId,
    client: undefined as Client | undefined,
    business: undefined as Showroom | undefined,
    /** The error, if nothing could be loaded. */
    failure: '',

    async reload() {
      const isNewest = ask()
      broadcast('feed-view/refresh')
      try {
        const client = await clientService.getClient(clientId, shareId)
        // Client and business appear together, because the business is shown above the client. If it can't be loaded, the feed still works.
        const business = shareId
          ? await showroomService.getShowroom(client.businessId as number, shareId).catch(() => view.business)
          : undefined
        if (isNewest()) Object.assign(view, { client: { ...client }, business, failure: '' })
      } catch (failure) {
        if (!isNewest()) return
        if (view.client) showError(failure, { retry: view.reload })
        else view.failure = getMessageFromRes(failure)
      }
    },
    shareClientFeed: () => clientFeedShare.shareFeed(view.client!, view.reload),
  })

  on('refresh', view.reload)
  on('back-online', view.reload)
  const timer = setInterval(() => broadcast('feed-view/refresh'), 15_000)
  onScopeDispose(() => clearInterval(timer))
  view.reload()
  return view
}
