import { RepeatFrequency, type AgendaItem } from '../../model/agenda'
import { clockIn, dayIn, daysBetween, laterDay, momentIn } from '../core/days'
import { HttpError } from '../core/httpError'

/** Returns how often an appointment can be repeated. Each repetition stores a copy, so long texts allow fewer of them. */
const maxTimes = (item: object) => Math.min(1000, Math.floor(2_000_000 / JSON.stringify(item).length))

type Repetition = Pick<AgendaItem, 'startDate' | 'frequency' | 'repeatInterval' | 'repeatDays' | 'repeatUntil'>

const weekdayOf = (day: string) => new Date(day).getUTCDay()

/** Returns the same day some months later, or the last day of a shorter month: January 31 becomes February 28. */
function laterMonth(day: string, months: number) {
  const [year, month, date] = day.split('-').map(Number)
  const last = new Date(Date.UTC(year, month + months, 0)).getUTCDate()
  return new Date(Date.UTC(year, month - 1 + months, Math.min(date, last))).toISOString().slice(0, 10)
}

/** Returns the days of a series `count` days, weeks, months or years after its first day. Only a week can have several. */
function daysOfRound({ frequency, repeatDays }: Repetition, first: string, count: number) {
  if (frequency === RepeatFrequency.Daily) return [laterDay(first, count)]
  if (frequency === RepeatFrequency.Monthly) return [laterMonth(first, count)]
  if (frequency === RepeatFrequency.Yearly) return [laterMonth(first, 12 * count)]
  const days = repeatDays ? repeatDays.split(',').map(Number).filter((day) => day >= 0 && day < 7).sort() : []
  const sunday = laterDay(first, 7 * count - weekdayOf(first))
  return (days.length ? days : [weekdayOf(first)]).map((day) => laterDay(sunday, day))
}

interface Counting {
  /** Time zone of the user who planned the appointment. Days are counted in it. */
  timeZone?: string
  /** The clock time stays the same in the zone of the business, also when daylight saving time begins or ends. */
  businessZone?: string
  /** Leaves out the days before this moment. */
  from?: string
}

/** Returns the starts of a repeated appointment after the first one, up to its last day. */
export function laterStarts(item: Repetition, { timeZone, businessZone = timeZone, from }: Counting) {
  const { startDate, frequency, repeatUntil } = item
  if (!frequency || !startDate || !repeatUntil) return []
  const start = new Date(startDate)
  const first = dayIn(start, timeZone)
  const [there, clock] = clockIn(start, businessZone).split('T')
  const dayOffset = daysBetween(first, there)
  const last = dayIn(new Date(repeatUntil), timeZone)
  const earliest = from ? dayIn(from, timeZone) : ''
  const step = frequency === RepeatFrequency.Yearly ? 1 : item.repeatInterval || 1
  const starts: Date[] = []
  const most = maxTimes(item)
  for (let count = 0; ; count += step) {
    const days = daysOfRound(item, first, count)
    for (const day of days) {
      if (day > last) return starts
      if (day > first && day >= earliest) starts.push(momentIn(`${laterDay(day, dayOffset)}T${clock}`, businessZone))
      if (starts.length >= most) throw new HttpError(400, 'longSeries', String(most))
    }
  }
}
