import { addDays, addSeconds, getWeek } from '../../model/dates/dates'
import { inUnit, type DistanceUnit, type Mileage } from '../../model/mileages'
import type { WorkLog } from '../../model/timesheet'
import type { TextKey } from '../core/texts/texts'

/** Returns start and end of a period of `length` months, `by` periods from the current one: months(now, 3, -1) is the last quarter. */
function months(now: Date, length: number, by: number) {
  const first = Math.floor(now.getMonth() / length) * length + by * length
  return [new Date(now.getFullYear(), first), new Date(now.getFullYear(), first + length)] as const
}
function week(now: Date, by: number) {
  const { first, last } = getWeek(addDays(now, 7 * by))
  return [first, last] as const
}

/** Adds up hours and distances for the usual periods, such as this week. Work past midnight counts on the day when it ends. */
export function workTotals(logs: WorkLog[], mileages: Mileage[], unit: DistanceUnit, now: Date) {
  const periods: [label: TextKey, span: readonly [Date, Date]][] = [
    ['R.CW', week(now, 0)], ['R.LW', week(now, -1)], ['R.CM', months(now, 1, 0)], ['R.LM', months(now, 1, -1)],
    ['R.CQ', months(now, 3, 0)], ['R.LQ', months(now, 3, -1)], ['R.CY', months(now, 12, 0)], ['R.LY', months(now, 12, -1)],
  ]
  return periods.map(([label, [start, end]]) => {
    const worked = logs.filter(({ startDate, durationSec }) => {
      const last = addSeconds(startDate!, durationSec)
      return durationSec && last > start && last <= end
    })
    const driven = mileages.filter(({ date, createdOn }) => {
      const day = new Date(date ?? createdOn!)
      return day >= start && day < end
    })
    return {
      label, totalSec: worked.reduce((total, { durationSec }) => total + durationSec!, 0),
      distance: driven.reduce((total, { distance, distanceUnit }) => total + inUnit(distance ?? 0, distanceUnit ?? unit, unit), 0),
    }
  })
}
