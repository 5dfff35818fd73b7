import * as v from 'valibot'
import type { AgendaStatus } from './agenda'
import type { DateLike } from './dates/dates'
import { flag, id, moment, record } from './record'

export interface ScheduleSlot { dateTime: DateLike, durationSec: number }

/** What a booking link opens: the times to choose from, or the one that is booked or waits to be confirmed. */
export interface Schedule {
  shareId?: string
  businessId?: number
  /** None while nothing is booked. */
  agendaId?: number
  status?: AgendaStatus | null
  dateTime?: DateLike | null
  durationSec?: number | null
  slots: ScheduleSlot[]
  /** Whose clock the times are told by: the client comes to the hour at the house. */
  timeZone?: string
}

/** A time at which a business is open on one weekday: the clock times of two moments of this week. */
export const openHourRecord = record({ id, from: moment, to: moment, active: flag })
export type OpenHourSlot = v.InferOutput<typeof openHourRecord>
export interface OpenHoursAnswer {
  weekDays: OpenHourSlot[]
  readOnly: boolean
  /** Where the business has these hours. */
  timeZone?: string
}

/** Holidays of the business, or time off of one member; `active` while it is in force. */
export const openHourExceptionRecord = record({ id, from: moment, to: moment, active: flag })
export type OpenHourException = v.InferOutput<typeof openHourExceptionRecord>
export interface OpenHourExceptions { items: OpenHourException[], readOnly: boolean }

/** When somebody is free, for the days that a calendar shows. */
export interface Availabilities {
  users: { userId?: number | string | null, groupId?: number | null, slots: { startDate: DateLike, endDate: DateLike }[] }[]
}
