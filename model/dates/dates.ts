import { clockIn, knownZone } from './zones'

// Date functions for the user's calendar: local time, weeks from Sunday. They never change their arguments.

export type DateLike = Date | string | number

export enum Weekday { Sunday = 0, Saturday = 6 }

/** Adds days and keeps the clock time, also when clocks change in between. */
export function addDays(date: DateLike, days?: number | null) {
  const moved = new Date(date)
  moved.setDate(moved.getDate() + (days ?? 0))
  return moved
}

export const addMS = (date: DateLike, ms: number) => new Date(new Date(date).getTime() + ms)
export const addSeconds = (date: DateLike, seconds?: number | null) => addMS(date, (seconds ?? 0) * 1000)

/** Returns the start of a day, or of the one `days` later. In some time zones, clocks change at midnight: that day starts at 1:00. */
export const dateOnly = (date: Date, days = 0) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)

/** Returns the start and the end of a week: its Sunday and the next one, both at midnight. */
export const getWeek = (date: Date) => ({ first: dateOnly(date, -date.getDay()), last: dateOnly(date, 7 - date.getDay()) })

// First and last dates of the periods in lists and reports. Weeks keep the time of day and end on the next Sunday; the others end at
// midnight, at the start of their last day.
export const firstOfTheWeek = (date: Date) => addDays(date, -date.getDay())
export const lastOfTheWeek = (date: Date) => addDays(firstOfTheWeek(date), 7)
export const firstOfTheMonth = (date: Date, months = 0) => new Date(date.getFullYear(), date.getMonth() + months, 1)
export const endOfTheMonth = (date: Date) => new Date(date.getFullYear(), date.getMonth() + 1, 0)
const quarter = (date: Date) => Math.floor(date.getMonth() / 3)
export const firstOfTheQuarter = (date: Date) => new Date(date.getFullYear(), quarter(date) * 3, 1)
export const lastOfTheQuarter = (date: Date) => new Date(date.getFullYear(), quarter(date) * 3 + 3, 0)
export const firstOfTheYear = (date: Date) => new Date(date.getFullYear(), 0, 1)
export const lastOfTheYear = (date: Date) => new Date(date.getFullYear(), 11, 31)

const toStep = (rounding: (steps: number) => number, date: Date, minutes: number) =>
  new Date(rounding(date.getTime() / (minutes * 60_000)) * minutes * 60_000)
/** Rounds to a quarter of an hour, the step of appointments and work logs, or to another step; `floorTime` always rounds down. */
export const roundTime = (date: Date, minutes = 15) => toStep(Math.round, date, minutes)
export const floorTime = (date: Date, minutes = 15) => toStep(Math.floor, date, minutes)

type Days = number | string | null | undefined
export const computeDueDateFromDate = (date: DateLike | null | undefined, days: Days) =>
  (date ? addDays(date, parseInt(String(days)) || 0) : undefined)
/** The last day for bids is counted in the same way. */
export const computeLimitDateFromDate = computeDueDateFromDate

interface Issued { issueDate?: DateLike | null, timeZone?: string | null }
/** Returns when an invoice is due by the clocks of the business, counted from its issue date, or from today until it is issued. */
export const computeDueDate = (document: Issued | null | undefined, terms: { dueDays?: Days } | null | undefined, now: Date) =>
  (document && terms ? computeDueDateFromDate(clockDate(document.issueDate || now, document.timeZone), terms.dueDays) : undefined)
/** Returns the last day on which a request takes bids. */
export const computeLimitDate = (document: Issued | null | undefined, terms: { limitDays?: Days } | null | undefined, now: Date) =>
  (document && terms ? computeDueDateFromDate(document.issueDate || now, terms.limitDays) : undefined)

export const isValid = (value: unknown): value is Date => value instanceof Date && !isNaN(value.getTime())
export const tryDate = <T>(value: DateLike | null | undefined, fallback: T) => (value ? new Date(value) : fallback)

export const diffMS = (a: Date, b: Date) => a.getTime() - b.getTime()
export const diffSec = (a: Date, b: Date) => diffMS(a, b) / 1000
/** Returns the seconds from one time to another, rounded up; 0 when `to` comes first. */
export const timeSpanSeconds = (from: Date, to: Date) => Math.ceil(Math.max(0, diffSec(to, from)))

/** Returns the number of calendar days from b to a. */
export function diffDays(a: Date, b: Date) {
  const midnight = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())
  return (midnight(a) - midnight(b)) / 86_400_000
}

export function areSameDatesOnly(a?: Date | null, b?: Date | null) {
  if (!a || !b) return !a && !b
  return diffDays(a, b) === 0
}

export const areSameMonths = (a: DateLike, b: DateLike) => +firstOfTheMonth(new Date(a)) === +firstOfTheMonth(new Date(b))

/** Returns whether two periods overlap. Periods that only touch don't. */
export const intersect = (startA: Date, endA: Date, startB: Date, endB: Date) => startA < endB && startB < endA

/**
 * Returns a date whose local day and time are those of another time zone, for writing it as text. When an old device doesn't know the zone,
 * its own time is used.
 */
export function clockDate(moment: DateLike, timeZone?: string | null) {
  const date = new Date(moment)
  const zone = isValid(date) && knownZone(timeZone)
  return zone ? new Date(clockIn(date, zone)) : date
}

/** Returns the offset of the device's time zone on that day, in minutes east of Greenwich. */
export const getZoneOffset = (date: Date) => -date.getTimezoneOffset()
