import { addDays, addSeconds, dateOnly, diffDays, diffMS, type DateLike } from '../dates/dates'
import type { Entry } from '../timesheet'

const pixelsPerDay = 80
const leastDays = 15
const marginDays = 3
/** A month's name is repeated every so many pixels. */
const nameWidth = 240

type Row = Entry & { endDate?: DateLike | null }

/** Returns the days that a plan shows: from the first start to some days after the last end. */
export function ganttRange(items: Row[], now: Date) {
  const dated = items.filter(({ startDate }) => startDate)
  const starts = dated.map(({ startDate }) => new Date(startDate!).getTime())
  const ends = dated.map(({ startDate, endDate, durationSec }) => new Date(endDate ?? addSeconds(startDate!, durationSec)).getTime())
  const startDate = dateOnly(starts.length ? new Date(Math.min(...starts)) : now)
  const last = ends.length ? new Date(Math.max(dated[0].endDate ? 0 : now.getTime(), ...ends)) : now
  const endDate = addDays(dateOnly(last), marginDays)
  return { startDate, endDate: diffDays(endDate, startDate) < leastDays ? addDays(startDate, leastDays) : endDate }
}
export type GanttRange = ReturnType<typeof ganttRange>

export function ganttMetrics({ startDate, endDate }: GanttRange) {
  const pixelsPerSeconds = pixelsPerDay / 86_400
  const days = diffDays(endDate, startDate)
  const calcLeft = (time: DateLike) => diffMS(new Date(time), startDate) / 1000 * pixelsPerSeconds
  return {
    pixelsPerDay, totalPixels: days * pixelsPerDay, calcLeft,
    days: Array.from({ length: days }, (_, i) => addDays(startDate, i)),
    place: <T extends Row>(item: T) => ({
      item, startPx: item.startDate ? calcLeft(item.startDate) : undefined, lengthPx: (item.durationSec ?? 0) * pixelsPerSeconds,
    }),
  }
}

/** Groups the days by month. `names` is how often the month's name fits above its days. */
export function monthBands(days: Date[]) {
  const bands: { month: Date, width: number, names: number }[] = []
  for (const day of days) {
    const last = bands.at(-1)
    if (last && last.month.getMonth() === day.getMonth()) last.width += pixelsPerDay
    else bands.push({ month: day, width: pixelsPerDay, names: 1 })
  }
  return bands.map((band) => ({ ...band, names: Math.max(1, Math.round(band.width / nameWidth)) }))
}
