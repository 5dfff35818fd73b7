import { ShareAction } from '../../model/documents/shareAction'
import { http } from '../core/http/http'
import { httpCacheService } from '../core/http/httpCache'
import type { ShareMessage } from '../share/shareOptions'

type Id = number | string | null | undefined

async function share(request: { clientId: Id, action: ShareAction } & Partial<ShareMessage['email'] & ShareMessage['sms']>, requestKey?: string) {
  await http.post('share', request, { requestKey })
  // The client has a feed now.
  httpCacheService.clear(`client/${request.clientId}`)
}

/** The feed of a client begins when it is activated or first sent. */
export const feedService = {
  activateClientFeed: (clientId: Id) => share({ clientId, action: ShareAction.ActivateClientHub }),
  shareClientFeedByEmail: (clientId: Id, { email, subject, body, urlLabel }: ShareMessage['email'], requestKey: string) =>
    share({ clientId, action: ShareAction.ShareClientFeedEmail, email, subject, body, urlLabel }, requestKey),
  shareClientFeedBySms: (clientId: Id, { phone, body }: ShareMessage['sms'], requestKey: string) =>
    share({ clientId, action: ShareAction.ShareClientFeedSMS, phone, body }, requestKey),
}
