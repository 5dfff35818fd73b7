import type { Client } from '../../model/client'
import type { ScheduleSlot } from '../../model/schedule'
import { showroomService } from '../business/showroomService'
import '../calendar/calendarEvents'
import { clientService } from '../client/clientService'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast, type Events } from '../core/events'
import { createOnce } from '../core/records/createOnce'
import { res } from '../core/texts/texts'
import { validateLogin } from '../core/user/signedIn'
import ScheduleOptions from './ScheduleOptions.vue'
import { scheduleService, type ScheduleMessage } from './scheduleService'

/** Lets the user choose what the client gets, then opens the share panel, which sends it. */
export const showSendScheduleLink = (options: Events['send-schedule-link']) => validateLogin(async () => {
  const { agenda } = options
  const clientId = options.client?.id ?? agenda?.clientId
  if (!clientId) return
  try {
    const [business, client] = await underWait(() => Promise.all([
      showroomService.getShowroom(), options.client ?? clientService.getClient(clientId),
    ]))
    const choice = await askDialog<{ isConfirmation: boolean, slot?: ScheduleSlot }>(
      ScheduleOptions, { title: res('CLIENT.SENDSCHEDULE'), medium: true, props: { agenda } })
    if (!choice) return
    const { isConfirmation, slot } = choice
    // The picked time is saved by the request that sends the link, not by a request of its own.
    const time = slot && { dateTime: slot.dateTime, durationSec: slot.durationSec }
    const once = createOnce()
    const send = (way: 'email' | 'sms', request: typeof scheduleService.shareByEmail, message: ScheduleMessage) => {
      analyticsService.sendEvent1('share', way, 'schedule')
      analyticsService.sendEvent2('share')
      const whole = { clientId: (client as Client).id, agendaId: agenda?.id, ...time, ...message }
      return underWait(() => once((requestKey) => request(whole, isConfirmation, requestKey), whole)).then(() => {
        if (time) options.onChange?.({ startDate: time.dateTime, durationSec: time.durationSec })
        options.onSend?.()
      })
    }
    broadcast('show-share', {
      client, business, showEmail: true, schedule: true,
      appointment: isConfirmation ? { ...agenda, ...time && { startDate: time.dateTime } } : undefined,
      sendEmail: ({ email, updateEmailPhone }) => send('email', scheduleService.shareByEmail, { ...email, updateEmailPhone }),
      sendSms: ({ sms, updateEmailPhone }) => send('sms', scheduleService.shareBySms, { ...sms, updateEmailPhone }),
      closeCallback: options.onCancel,
    })
  } catch (failure) {
    showError(failure)
  }
})
