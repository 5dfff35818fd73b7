import { addDays, dateOnly, diffDays, diffSec } from '../dates/dates'
import { filterWeek, type Entry } from '../timesheet'
import { buildLanes } from './lanes'

/**
 * The weeks in sight of rows that move without end, with one more above and below. `origin` is the Sunday that stands at the top
 * before anything moved, `shift` how far the rows were moved down since.
 */
export function weeksInSight(origin: Date, shift: number, rowHeight: number, height: number) {
  const above = Math.floor(shift / rowHeight)
  const first = addDays(origin, -7 * (above + 1))
  return {
    weeks: Array.from({ length: Math.ceil(height / rowHeight) + 2 }, (_, week) => addDays(first, 7 * week)),
    /** Where the first of them stands. */
    top: shift - (above + 1) * rowHeight,
  }
}

/** The entries of a week as whole days from `day` on, spread over lanes where they share a day. */
export function weekBars<T extends Entry>(items: T[], sunday: Date) {
  const spans = filterWeek(items, sunday).map((item) => {
    const startDate = dateOnly(new Date(item.startDate!))
    const end = addDays(startDate, Math.max(1, Math.ceil((item.durationSec ?? 0) / 86_400)))
    return {
      item, startDate, durationSec: diffSec(end, startDate),
      day: Math.max(0, diffDays(startDate, sunday)), end: Math.min(7, diffDays(end, sunday)),
    }
  })
  const lanes = buildLanes(spans.filter(({ day, end }) => day < end))
  return lanes.flatMap((bars, lane) => bars.map(({ entry: { item, day, end } }) => (
    { item, day, days: end - day, lane, lanes: lanes.length })))
}
