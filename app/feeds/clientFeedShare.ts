import type { Client } from '../../model/client'
import { showroomService } from '../business/showroomService'
import { analyticsService } from '../core/device/analytics'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { createOnce } from '../core/records/createOnce'
import { validateLogin } from '../core/user/signedIn'
import { feedService } from './feedService'

/** Lets the user send a client the link of their feed. Calls `done` after success. */
export const clientFeedShare = {
  shareFeed: (client: Client, done: () => void) => validateLogin(async () => {
    try {
      const business = await underWait(() => showroomService.getShowroom())
      const once = createOnce()
      const send = async (way: 'email' | 'sms', message: object, work: (requestKey: string) => Promise<unknown>) => {
        analyticsService.sendEvent1('share', way, 'client-feed')
        analyticsService.sendEvent2('share')
        await underWait(() => once(work, message))
        done()
      }
      broadcast('show-share', {
        client, business, showEmail: true, feed: true,
        sendEmail: ({ email }) => send('email', email, (requestKey) => feedService.shareClientFeedByEmail(client.id, email, requestKey)),
        sendSms: ({ sms }) => send('sms', sms, (requestKey) => feedService.shareClientFeedBySms(client.id, sms, requestKey)),
      })
    } catch (failure) {
      showError(failure)
    }
  }),
}
