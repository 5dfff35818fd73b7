import type { AgendaItem, AgendaUser } from '../agenda'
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
    // The last one in a lane is also the last to end.
    const free = lanes.find((lane) => !areOverlapping(lane.at(-1)!, item))
    if (free) free.push(item)
    else lanes.push([item])
  }
  return lanes
}

export type Given = Pick<AgendaItem, 'assignees' | 'userId'> & { assignee?: number | string | null }
const same = (one: unknown, other: unknown) => String(one) === String(other)

/** The entries of a member's lane: those given to them or one of their teams, else their own. A lane without a member has all. */
export function entriesOf<T extends Given>(items: T[], { userId: id }: Pick<AgendaUser, 'userId'> = {}) {
  if (!id) return items
  return items.filter(({ assignee, assignees, userId }) =>
    (assignees?.length ? assignees.some((member) => same(member, id)) : same(assignee || userId, id)))
}
