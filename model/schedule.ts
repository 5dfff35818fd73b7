import * as v from 'valibot'
import type { AgendaStatus } from './agenda'
import type { DateLike } from './dates/dates'
import { flag, id, moment, record } from './record'

export interface ScheduleSlot { dateTime: DateLike, durationSec: number }

/** What a booking link opens: the times to choose from, or the appointment that is booked or waits for confirmation. */
export interface Schedule {
  shareId?: string
  businessId?: number
  /** Missing while nothing is booked. */
  agendaId?: number
  status?: AgendaStatus | null
  dateTime?: DateLike | null
  durationSec?: number | null
  slots: ScheduleSlot[]
  /** Time zone of the business, in which clients see the times: appointments take place there, wherever the client is now. */
  timeZone?: string
}

/** Opening hours on one weekday, given as two moments of the current week. */
export const openHourRecord = record({ id, from: moment, to: moment, active: flag })
export type OpenHourSlot = v.InferOutput<typeof openHourRecord>
export interface OpenHoursAnswer {
  weekDays: OpenHourSlot[]
  readOnly: boolean
  /** Time zone of the business, in which the hours apply. */
  timeZone?: string
}

/** Holidays of the business, or time off of one member; `active` while it is in force. */
export const openHourExceptionRecord = record({ id, from: moment, to: moment, active: flag })
export type OpenHourException = v.InferOutput<typeof openHourExceptionRecord>
export interface OpenHourExceptions { items: OpenHourException[], readOnly: boolean }

/** Free times of members and teams, for the days that a calendar shows. */
export interface Availabilities {
  users: { userId?: number | string | null, groupId?: number | null, slots: { startDate: DateLike, endDate: DateLike }[] }[]
}
