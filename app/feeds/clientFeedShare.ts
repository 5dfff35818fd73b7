import type { Client } from '../../model/client'
import { showroomService } from '../business/showroomService'
import { analyticsService } from '../core/device/analytics'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { validateLogin } from '../core/user/signedIn'
import type {} from '../share/shareOptions'
import { feedService } from './feedService'

/** Sends a client the link of their feed. `done` runs after success. */
export const clientFeedShare = {
  shareFeed: (client: Client, done: () => void) => validateLogin(async () => {
    try {
      const business = await underWait(() => showroomService.getShowroom())
      const send = async (way: 'email' | 'sms', work: () => Promise<unknown>) => {
        analyticsService.sendEvent('share', way, 'client-feed')
        await underWait(work)
        done()
      }
      broadcast('show-share', {
        client, business, showEmail: true, feed: true,
        sendEmail: ({ email }) => send('email', () => feedService.shareClientFeedByEmail(client.id, email)),
        sendSms: ({ sms }) => send('sms', () => feedService.shareClientFeedBySms(client.id, sms)),
      })
    } catch (failure) {
      showError(failure)
    }
  }),
}
