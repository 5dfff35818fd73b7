import * as v from 'valibot'
import { addSeconds, areSameDatesOnly, dateOnly, diffDays, diffSec, intersect, type DateLike } from './dates/dates'
import type { ProjectStatus } from './documents/projectStatus'
import { longestSpan } from './agenda'
import { between, id, moment, optionalNumber, record, text } from './record'

export const workLogRecord = record({
  id, userId: id,
  /** A running timer has neither `endDate` nor `durationSec`. */
  startDate: moment, endDate: moment,
  /** The time worked, without pauses. */
  durationSec: between(0, longestSpan),
  /** Length of all finished pauses; `lastPauseDate` is the start of the current pause. */
  pauseDurationSec: between(0, longestSpan), lastPauseDate: moment,
  comment: text(8192), clientId: optionalNumber, propertyId: optionalNumber, projectId: optionalNumber,
  /** The service, an item of the catalogue. */
  productMappingId: optionalNumber,
  /** What an hour costs the business, and what a client pays for it. */
  rate: optionalNumber, serviceRate: optionalNumber,
  /** The invoice that bills the work. */
  invoiceId: optionalNumber,
})

type Moments = 'startDate' | 'endDate' | 'lastPauseDate'

export type WorkLog = Omit<v.InferOutput<typeof workLogRecord>, Moments> & { [Moment in Moments]?: DateLike | null } & {
  owner?: string | null
  assignee?: number | string | null
  assigneeName?: string | null
  impersonateUserId?: number | string | null
  clientName?: string | null
  projectName?: string | null
  productMappingName?: string | null
  /** Status of the invoice in `invoiceId`. */
  status?: ProjectStatus | null
  statusModifiedOn?: string | null
  deleted?: boolean
}

/** An entry of a calendar: a work log or an appointment. */
export interface Entry { startDate?: DateLike | null, durationSec?: number | null }

/** A day with all entries that overlap it. */
export interface TimesheetDay<T extends Entry = Entry> { startDate: Date, workLogs: T[], totalSec: number, today: boolean }

export const hasEnd = ({ durationSec }: Entry) => durationSec !== null && durationSec !== undefined
export const isPaused = ({ lastPauseDate }: WorkLog) => !!lastPauseDate

const startOf = ({ startDate }: Entry) => new Date(startDate ?? NaN)
/** Calculates the end from start and duration. */
const endOf = (entry: Entry) => addSeconds(startOf(entry), entry.durationSec)

/** Returns the entries that overlap a day. An entry that ends at midnight belongs to the day before. */
export function filterDay<T extends Entry>(items: T[], day: Date) {
  const [midnight, next] = [dateOnly(day), dateOnly(day, 1)]
  return items.filter((item) => startOf(item) < next && endOf(item) > midnight)
}

/** Returns the entries that overlap the seven days from `day` on. */
export function filterWeek<T extends Entry>(items: T[], day: Date) {
  const [first, last] = [dateOnly(day), dateOnly(day, 7)]
  return items.filter((item) => intersect(startOf(item), endOf(item), first, last))
}

/** Returns how many seconds of an entry fall on a day; 0 for a running timer. */
function secondsOn(entry: Entry, day: Date) {
  const [start, end] = [startOf(entry), endOf(entry)]
  const [starts, ends] = [areSameDatesOnly(start, day), areSameDatesOnly(end, day)]
  if (starts && !ends) return diffSec(dateOnly(start, 1), start)
  if (ends && !starts) return diffSec(end, day)
  return starts ? entry.durationSec ?? 0 : 86_400
}

/** Groups entries by day, from `start` up to the day before `end`. */
export function buildTimesheetList<T extends Entry>(start: Date, end: Date, items: T[], now: Date) {
  const days = Array.from({ length: Math.abs(diffDays(end, start)) }, (_, i): TimesheetDay<T> => {
    const day = dateOnly(start, i)
    return { startDate: day, workLogs: [], totalSec: 0, today: areSameDatesOnly(day, now) }
  })
  // Loops over the entries only once: filtering all of them for each day would be slow for months with thousands.
  for (const item of items) {
    const until = endOf(item)
    for (let i = Math.max(0, diffDays(startOf(item), start)); days[i]?.startDate < until; i++) {
      days[i].workLogs.push(item)
      days[i].totalSec += secondsOn(item, days[i].startDate)
    }
  }
  return days
}
