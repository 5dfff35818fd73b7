import { joinSpans, withoutSpans, type Span } from '../../model/calendar/spans'
import type { ScheduleSlot } from '../../model/schedule'
import { businessZone } from '../business/businessZone'
import { sql } from '../core/database'
import { dayIn, laterDay, momentIn } from '../core/days'
import type { Server } from '../core/server'
import { isMember, ownersOf, profileOf, teamsNamed } from '../core/members'
import { closedSpans } from './closures'
import { openSpans } from './openHours'
import { calendarOf } from './shownMembers'

interface Visitors { workspace: number, users: number[] }
type Item = NonNullable<ReturnType<Server['agenda']['get']>>

/** Number of days, from tomorrow on, for which clients can book. */
const bookable = 14
const quarter = 15 * 60_000

/**
 * Returns who comes to an appointment: the assigned member or team, or `user`, who sends the link, if there is nobody else. An owner takes
 * over from members who have left.
 */
function visitorsOf({ db }: Server, { workspace, user }: { workspace: number, user: number }, item?: Item): Visitors {
  const team = teamsNamed(db, [item?.assigneeGroupId]).get(item?.assigneeGroupId ?? 0)
  const visitors = team?.members ?? [Number(item?.assignee ?? item?.userId ?? user)]
  const users = visitors.filter((member) => isMember(db, workspace, member))
  if (users.length) return { workspace, users }
  const [owner = user] = ownersOf(db, workspace)
  return { workspace, users: [isMember(db, workspace, user) ? user : owner] }
}

/** Returns when all `users` are free during opening hours. `aroundSec` is kept free around each appointment for the way there. */
export function freeSpans({ db, agenda }: Server, { workspace, users }: Visitors, range: Span, { except = 0, aroundSec = 0 } = {}) {
  const around = aroundSec * 1000
  const busy = agenda.find(sql`workspace = ${workspace} and ${calendarOf(db, workspace, users)} and id <> ${except} and ${agenda.takesPlace}
    and endDate > ${new Date(range.start - around)} and startDate < ${new Date(range.end + around)}`)
    .map(({ startDate, endDate }): Span => ({ start: Date.parse(startDate!) - around, end: Date.parse(endDate!) + around }))
  const away = users.flatMap((member) => closedSpans(db, workspace, member, range.start))
  return withoutSpans(joinSpans(openSpans(db, workspace, range)), [...busy, ...away])
}

/** Returns the times that a client can choose from. Each is as long as the appointment, or as the member's default duration. */
export function freeSlots(server: Server, sender: { workspace: number, user: number }, now: Date, item?: Item): ScheduleSlot[] {
  const visitors = visitorsOf(server, sender, item)
  const { workspace, users: [user] } = visitors
  const { defaultAppointmentDurationSec, defaultAppointmentInBetweenTimeSec } = profileOf(server.db, { workspace, user })
  const length = item?.durationSec || defaultAppointmentDurationSec || 3600
  const timeZone = businessZone(server.db, workspace)
  const tomorrow = laterDay(dayIn(now, timeZone), 1)
  const [start, end] = [tomorrow, laterDay(tomorrow, bookable)].map((day) => momentIn(`${day}T00:00:00`, timeZone).getTime())
  const aroundSec = defaultAppointmentInBetweenTimeSec ?? 0
  return freeSpans(server, visitors, { start, end }, { except: item?.id, aroundSec }).flatMap((span) => {
    const slots: ScheduleSlot[] = []
    for (let time = Math.ceil(span.start / quarter) * quarter; time + length * 1000 <= span.end; time += Math.max(length * 1000, quarter)) {
      slots.push({ dateTime: new Date(time).toISOString(), durationSec: length })
    }
    return slots
  })
}
