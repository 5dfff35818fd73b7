import type { AgendaItem, AgendaUser } from '../agenda'
import { addSeconds, intersect } from '../dates/dates'
import type { Entry } from '../timesheet'

export interface LaneItem<T extends Entry> { entry: T, start: Date, end: Date }

/** Returns whether two items overlap and need different lanes. Items that only touch share one. */
export const areOverlapping = (a: LaneItem<Entry>, b: LaneItem<Entry>) => intersect(a.start, a.end, b.start, b.end)

/** Distributes entries over as few lanes as possible, so that none covers another. Earlier entries, then shorter ones, come first. */
export function buildLanes<T extends Entry>(entries: T[]) {
  const items = entries.map((entry): LaneItem<T> => {
    const start = new Date(entry.startDate ?? NaN)
    return { entry, start, end: addSeconds(start, entry.durationSec) }
  })
  items.sort((a, b) => a.start.getTime() - b.start.getTime() || (a.entry.durationSec ?? 0) - (b.entry.durationSec ?? 0))
  const lanes: LaneItem<T>[][] = []
  for (const item of items) {
    // The last item of a lane also ends last, so it is enough to check this one.
    const free = lanes.find((lane) => !areOverlapping(lane.at(-1)!, item))
    if (free) free.push(item)
    else lanes.push([item])
  }
  return lanes
}

export type Given = Pick<AgendaItem, 'assignees' | 'userId'> & { assignee?: number | string | null }
const same = (one: unknown, other: unknown) => String(one) === String(other)

/** Returns the entries of a member: those assigned to them or their team, and their own unassigned ones. Without a member, returns all. */
export function entriesOf<T extends Given>(items: T[], { userId: id }: Pick<AgendaUser, 'userId'> = {}) {
  if (!id) return items
  return items.filter(({ assignee, assignees, userId }) =>
    (assignees?.length ? assignees.some((member) => same(member, id)) : same(assignee || userId, id)))
}
