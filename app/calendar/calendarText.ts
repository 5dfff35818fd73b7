import type { DateLike } from '../../model/dates/dates'
import { formatDate } from '../../model/dates/dateText'
import { smartDate } from '../controls/display/dateText'

/** Formats a time for narrow boxes: 9:05 or 14:30. */
export const clockTime = (moment?: DateLike | null) => formatDate(moment, 'H:mm', 'en')

/** Returns the name of a month, with the year unless that is the current one. */
export const monthName = (month: Date) => smartDate(month, month.getFullYear() === new Date().getFullYear() ? 'month' : 'month-year')

/** Returns whether this week shows the name of its month: the one that begins between the 9th and the 15th. */
export const bearsName = (sunday: Date) => sunday.getDate() >= 9 && sunday.getDate() <= 15
