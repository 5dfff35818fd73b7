import { momentIn } from '../../model/dates/moments'
import { clockIn } from '../../model/dates/zones'

export { momentIn } from '../../model/dates/moments'
export { clockIn, knownZone } from '../../model/dates/zones'

/** Returns the local date in a time zone: 2026-03-01. Such dates can be compared as text. */
export const dayIn = (moment: Date | string, timeZone?: string) => clockIn(moment, timeZone).slice(0, 10)

/** Returns whether English texts from a time zone have the month first: 3/4 is March 4 in New York, but April 3 in London. */
export const isMonthFirst = (timeZone?: string) => !timeZone || /^(America|US)\/|Honolulu|Guam|Manila/.test(timeZone)

const day = 86_400_000

/** Returns when clocks in `timeZone` show the date and time that clocks in `shownIn` show at `moment`. */
export const atClock = (moment: string, shownIn?: string, timeZone?: string) => momentIn(clockIn(moment, shownIn), timeZone).toISOString()

export const daysBetween = (first: string, second: string) => (Date.parse(second) - Date.parse(first)) / day
export const laterDay = (date: string, days: number) => new Date(Date.parse(date) + days * day).toISOString().slice(0, 10)
