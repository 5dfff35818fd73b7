import { addDays, addMS, clockDate, dateOnly, type DateLike } from '../../../model/dates/dates'
import { momentAt } from '../../../model/dates/moments'
import { getUserProfile } from './profile'

/** Returns a date for showing a moment by the clocks of the business, as on its documents, whatever the time zone of this device. */
export const businessDate = (moment: DateLike) => clockDate(moment, getUserProfile().timeZone)

/**
 * Returns a period for requests: from the start of the first day to the end of the last, in the time zone of the business, as in reports.
 * The times of day of `first` and `last` don't matter.
 */
export function businessPeriod(first: Date, last: Date) {
  const startOf = (day: Date) => momentAt(dateOnly(day), getUserProfile().timeZone)
  return { startDate: startOf(first).toISOString(), endDate: addMS(startOf(addDays(last, 1)), -1).toISOString() }
}
