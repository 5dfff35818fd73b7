import type { AgendaItem } from '../../model/agenda'
import { ShareAction } from '../../model/documents/shareAction'
import type { Schedule, ScheduleSlot } from '../../model/schedule'
import { http } from '../core/http/http'

type Id = number | string

/** The message that is sent with a booking link, and the time picked for it. */
export interface ScheduleMessage extends Partial<Pick<AgendaItem, 'durationSec'>> {
  clientId?: Id | null
  agendaId?: Id | null
  dateTime?: AgendaItem['startDate']
  email?: string
  phone?: string
  subject?: string
  body: string
  urlLabel?: string
  updateEmailPhone: boolean
}
const { ShareScheduleEmail, ShareScheduleSMS, ShareScheduleConfirmationEmail, ShareScheduleConfirmationSMS } = ShareAction
const send = (action: ShareAction, message: ScheduleMessage, requestKey: string) =>
  http.post('share', { ...message, action }, { requestKey })

export const scheduleService = {
  /** Returns what the client sees behind a link, or without `shareId` a preview of that. */
  getSchedule: (shareId?: string | null, agendaId?: Id | null) =>
    http.get<Schedule>(shareId ? `schedule/${shareId}` : 'schedule', { now: new Date(), agendaId }),
  updateSchedule: (shareId: string, { dateTime, durationSec }: ScheduleSlot) => http.put<Schedule>(`schedule/${shareId}`, { dateTime, durationSec }),

  shareByEmail: (message: ScheduleMessage, isConfirmation: boolean, requestKey: string) =>
    send(isConfirmation ? ShareScheduleConfirmationEmail : ShareScheduleEmail, message, requestKey),
  shareBySms: (message: ScheduleMessage, isConfirmation: boolean, requestKey: string) =>
    send(isConfirmation ? ShareScheduleConfirmationSMS : ShareScheduleSMS, message, requestKey),
}
