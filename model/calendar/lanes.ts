import { addSeconds, intersect } from '../dates/dates'
import type { Entry } from '../timesheet'

export interface LaneItem<T extends Entry> { entry: T, start: Date, end: Date }

/** Items that only touch stand in one lane. */
export const areOverlapping = (a: LaneItem<Entry>, b: LaneItem<Entry>) => intersect(a.start, a.end, b.start, b.end)

/** Spreads entries over as few lanes as keep them from covering each other; the earliest, then the shortest, choose first. */
export function buildLanes<T extends Entry>(entries: T[]) {
  const items = entries.map((entry): LaneItem<T> => {
    const start = new Date(entry.startDate ?? NaN)
    return { entry, start, end: addSeconds(start, entry.durationSec) }
  })
  items.sort((a, b) => a.start.getTime() - b.start.getTime() || (a.entry.durationSec ?? 0) - (b.entry.durationSec ?? 0))
  const lanes: LaneItem<T>[][] = []
  for (const item of items) {
    const free = lanes.find((lane) => !lane.some((other) => areOverlapping(other, item)))
    if (free) free.push(item)
    else lanes.push([item])
  }
  return lanes
}
