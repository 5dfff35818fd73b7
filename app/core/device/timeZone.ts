import { clockDate } from '../../../model/dates/dates'
import { localeOf } from '../../../model/dates/dateText'

/** Returns the time zone of this device: America/Chicago */
export const timeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** Returns whether the time in a zone differs from this device's time, in any month of the year. */
export const isElsewhere = (zone?: string) => Array.from({ length: 12 }, (_, month) => new Date(new Date().getFullYear(), month, 15))
  .some((date) => +clockDate(date, zone) !== +date)

/** Returns the name of a time zone: Central Time, heure du Centre */
export const zoneName = (zone: string, language: string) =>
  new Intl.DateTimeFormat(localeOf(language), { timeZone: zone, timeZoneName: 'longGeneric' }).formatToParts(new Date())
    .find(({ type }) => type === 'timeZoneName')!.value
