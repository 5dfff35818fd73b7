import type { DateLike } from '../../model/dates/dates'
import { formatDate } from '../../model/dates/dateText'
import { smartDate } from '../controls/display/dateText'

/** A time as narrow boxes show it: 9:05 or 14:30. */
export const clockTime = (moment?: DateLike | null) => formatDate(moment, 'H:mm', 'en')

/** The year stands behind the month when it is another one. */
export const monthName = (month: Date) => smartDate(month, month.getFullYear() === new Date().getFullYear() ? 'month' : 'month-year')

/** One week of each month bears its name: that from the 9th to the 15th on. */
export const bearsName = (sunday: Date) => sunday.getDate() >= 9 && sunday.getDate() <= 15
