import { clockDate, type DateLike } from '../../../model/dates/dates'
import { buildFormat, formatDate, secondsToString, smartDate as write, type DateKind, type SmartDateMode } from '../../../model/dates/dateText'
import { language, res } from '../../core/texts/texts'

type Day = DateLike | null | undefined

/** A date as text, in the user's language, by the clock of this device or of another zone; nothing for what is no date. */
export const dateText = (date: Day, kind?: DateKind, timeZone?: string | null) =>
  formatDate(date && clockDate(date, timeZone), buildFormat(kind), language.value!)

/** The nearer, the shorter: Today, Mon, Jan 5, Dec 31, 2023. */
export const smartDate = (date: Day, mode?: SmartDateMode) =>
  write(date, mode, { now: new Date(), language: language.value!, today: res('BD.TODAY') })

/** How long something takes, from a day on with its days: 1h30, 3d 05h, in French 3j 05h. With `noDays` hours go on counting. */
export const duration = (seconds: number, noDays?: boolean) =>
  secondsToString(seconds, noDays).replace('d', language.value === 'fr' ? 'j' : 'd')
