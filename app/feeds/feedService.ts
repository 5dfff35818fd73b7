import { ShareAction } from '../../model/documents/shareAction'
import { http } from '../core/http/http'
import { httpCacheService } from '../core/http/httpCache'
import type { ShareMessage } from '../share/shareOptions'

type Id = number | string | null | undefined

async function share(request: { clientId: Id, action: ShareAction } & Partial<ShareMessage['email'] & ShareMessage['sms']>, requestKey?: string) {
  await http.post('share', request, { requestKey })
  // The cached client doesn't have the feed yet.
  httpCacheService.clear(`client/${request.clientId}`)
}

/** Requests for the feed of a client, which starts when it is activated or first sent. */
export const feedService = {
  activateClientFeed: (clientId: Id) => share({ clientId, action: ShareAction.ActivateClientHub }),
  shareClientFeedByEmail: (clientId: Id, { email, subject, body, urlLabel }: ShareMessage['email'], requestKey: string) =>
    share({ clientId, action: ShareAction.ShareClientFeedEmail, email, subject, body, urlLabel }, requestKey),
  shareClientFeedBySms: (clientId: Id, { phone, body }: ShareMessage['sms'], requestKey: string) =>
    share({ clientId, action: ShareAction.ShareClientFeedSMS, phone, body }, requestKey),
}
