import { addSeconds, dateOnly, diffDays, diffSec } from '../dates/dates'
import { filterWeek, type Entry } from '../timesheet'
import { buildLanes } from './lanes'

/**
 * Returns the visible weeks of a month view that scrolls without end, with one more above and below. `origin` is the Sunday at the top
 * before scrolling, `shift` how many pixels the rows have moved down since.
 */
export function weeksInSight(origin: Date, shift: number, rowHeight: number, height: number) {
  const above = Math.floor(shift / rowHeight)
  return {
    weeks: Array.from({ length: Math.ceil(height / rowHeight) + 2 }, (_, week) => dateOnly(origin, 7 * (week - above - 1))),
    /** Position of the first week, in pixels. */
    top: shift - (above + 1) * rowHeight,
  }
}

/** Returns the first day after an entry. Work at night that takes less than a day is only shown on the day it starts. */
function dayAfter({ startDate, durationSec }: Entry) {
  const [start, days] = [new Date(startDate!), (durationSec ?? 0) / 86_400]
  // 72 hours count as three days, at whichever time they start.
  if (days <= 1 || Number.isInteger(days)) return dateOnly(start, Math.max(1, days))
  return dateOnly(addSeconds(start, durationSec! - 1), 1)
}

/** Returns the entries of a week as bars of whole days, in different lanes where they share a day. `day` is the first weekday of a bar. */
export function weekBars<T extends Entry>(items: T[], sunday: Date) {
  const spans = filterWeek(items, sunday).map((item) => {
    const startDate = dateOnly(new Date(item.startDate!))
    const end = dayAfter(item)
    return {
      item, startDate, durationSec: diffSec(end, startDate),
      day: Math.max(0, diffDays(startDate, sunday)), end: Math.min(7, diffDays(end, sunday)),
    }
  })
  const lanes = buildLanes(spans.filter(({ day, end }) => day < end))
  return lanes.flatMap((bars, lane) => bars.map(({ entry: { item, day, end } }) => (
    { item, day, days: end - day, lane, lanes: lanes.length })))
}
