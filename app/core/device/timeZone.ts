import { clockDate } from '../../../model/dates/dates'
import { localeOf } from '../../../model/dates/dateText'

/** Whose clocks this device shows: America/Chicago */
export const timeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** Whether clocks there show another time than this device's, now or in another month of the year. */
export const isElsewhere = (zone?: string) => Array.from({ length: 12 }, (_, month) => new Date(new Date().getFullYear(), month, 15))
  .some((date) => +clockDate(date, zone) !== +date)

/** Central Time, heure du Centre */
export const zoneName = (zone: string, language: string) =>
  new Intl.DateTimeFormat(localeOf(language), { timeZone: zone, timeZoneName: 'longGeneric' }).formatToParts(new Date())
    .find(({ type }) => type === 'timeZoneName')!.value
