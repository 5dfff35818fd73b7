import type { DateLike } from './dates/dates'

export enum RepeatFrequency { None = 0, Daily = 1, Weekly = 2, Monthly = 3, Yearly = 4 }

/** An appointment. */
export interface AgendaItem {
  id?: number | string
  startDate: DateLike
  endDate: DateLike
  durationSec?: number | null
  frequency?: RepeatFrequency
  /** Days, weeks or months from one time to the next. */
  repeatInterval?: number
  /** Of a weekly one: its weekdays, such as 1,3 for Monday and Wednesday. */
  repeatDays?: string | null
  repeatUntil?: DateLike | null
}
