import { ShareAction } from '../../model/documents/shareAction'
import { http } from '../core/requests/http'
import type { ShareMessage } from '../share/shareOptions'

type Id = number | string | null | undefined
const share = (request: object) => http.post<{ shareId: string }>('share', request)

/** The feed of a client begins when it is activated or first sent. */
export const feedService = {
  activateClientFeed: (clientId: Id) => share({ clientId, action: ShareAction.ActivateClientHub }),
  shareClientFeedByEmail: (clientId: Id, { email, subject, body, urlLabel }: ShareMessage['email']) =>
    share({ clientId, action: ShareAction.ShareClientFeedEmail, email, subject, body, urlLabel }),
  shareClientFeedBySms: (clientId: Id, { phone, body }: ShareMessage['sms']) =>
    share({ clientId, action: ShareAction.ShareClientFeedSMS, phone, body }),
}
