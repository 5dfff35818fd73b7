import { addDays, addSeconds, getWeek } from '../../model/dates/dates'
import type { WorkLog } from '../../model/timesheet'
import type { TextKey } from '../core/texts/texts'

/** Some months of the year, such as a quarter, that many periods from the one of today. */
function months(now: Date, length: number, by: number) {
  const first = Math.floor(now.getMonth() / length) * length + by * length
  return [new Date(now.getFullYear(), first), new Date(now.getFullYear(), first + length)] as const
}
function week(now: Date, by: number) {
  const { first, last } = getWeek(addDays(now, 7 * by))
  return [first, last] as const
}

/** What was worked in the usual periods. Whoever works past midnight is counted where they end. */
export function workTotals(logs: WorkLog[], now: Date) {
  const periods: [label: TextKey, span: readonly [Date, Date]][] = [
    ['R.CW', week(now, 0)], ['R.LW', week(now, -1)], ['R.CM', months(now, 1, 0)], ['R.LM', months(now, 1, -1)],
    ['R.CQ', months(now, 3, 0)], ['R.LQ', months(now, 3, -1)], ['R.CY', months(now, 12, 0)], ['R.LY', months(now, 12, -1)],
  ]
  return periods.map(([label, [start, end]]) => {
    const isWithin = (date: Date) => date > start && date <= end
    const own = logs.filter(({ startDate, durationSec }) => durationSec && isWithin(addSeconds(startDate!, durationSec)))
    return { label, totalSec: own.reduce((total, { durationSec }) => total + durationSec!, 0) }
  })
}
