import type { AgendaUser } from '../../model/agenda'
import type { CalendarEntry } from './calendarView'

const same = (one: unknown, other: unknown) => String(one) === String(other)

/** The entries of a member's lane: those given to them or one of their teams, else their own. A lane without a member has all. */
export function entriesOf(items: CalendarEntry[], user?: AgendaUser) {
  const id = user?.userId
  if (!id) return items
  return items.filter(({ assignee, assigneeGroupId, assignees, userId }) => {
    if (assigneeGroupId) return !!assignees?.some((member) => same(member, id))
    return same(assignee || userId, id)
  })
}
