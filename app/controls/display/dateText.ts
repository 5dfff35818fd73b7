import { clockDate, type DateLike } from '../../../model/dates/dates'
import { buildFormat, formatDate, secondsToString, smartDate as write, type DateKind, type SmartDateMode } from '../../../model/dates/dateText'
import { language, res } from '../../core/texts/texts'

type Day = DateLike | null | undefined

/** Returns a date as text in the user's language, in the time zone of this device or in a given one. Empty if there is no valid date. */
export const dateText = (date: Day, kind?: DateKind, timeZone?: string | null) =>
  formatDate(date && clockDate(date, timeZone), buildFormat(kind), language.value!)

/** Returns a date as text. The nearer it is, the shorter the text: Today, Mon, Jan 5, Dec 31, 2023. */
export const smartDate = (date: Day, mode?: SmartDateMode) =>
  write(date, mode, { now: new Date(), language: language.value!, today: res('BD.TODAY') })

/** Returns a duration as text: 1h30, 3d 05h, or 3j 05h in French. With `noDays`, hours are not converted to days: 77h. */
export const duration = (seconds: number, noDays?: boolean) =>
  secondsToString(seconds, noDays).replace('d', language.value === 'fr' ? 'j' : 'd')
