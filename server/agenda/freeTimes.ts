import { joinSpans, withoutSpans, type Span } from '../../model/calendar/spans'
import type { ScheduleSlot } from '../../model/schedule'
import { sql } from '../core/database'
import { dayIn, laterDay, momentIn } from '../core/days'
import type { House } from '../core/house'
import { profileOf } from '../core/members'
import { given, workOf } from '../core/rights'
import { businessZone, closedSpans, openSpans } from './openHours'

interface Member { workspace: number, user: number }

/** The days from tomorrow on in which clients can book. */
const bookable = 14
const quarter = 15 * 60_000

/** When a member is free within the opening hours, with some time around each appointment for the way there. */
export function freeSpans({ db, agenda }: House, { workspace, user }: Member, range: Span, { except = 0, aroundSec = 0 } = {}) {
  const around = aroundSec * 1000
  const busy = agenda.find(sql`workspace = ${workspace} and ${workOf({ member: user }, given)} and id <> ${except} and ${agenda.takesPlace}
    and endDate > ${new Date(range.start - around)} and startDate < ${new Date(range.end + around)}`)
    .map(({ startDate, endDate }): Span => ({ start: Date.parse(startDate!) - around, end: Date.parse(endDate!) + around }))
  return withoutSpans(joinSpans(openSpans(db, workspace, range)), [...busy, ...closedSpans(db, workspace, user, range.start)])
}

/** The times that a client can choose from, one after the other, as long as the appointment that is moved. */
export function freeSlots(house: House, member: Member, now: Date, item?: { id: number, durationSec?: number | null }): ScheduleSlot[] {
  const { defaultAppointmentDurationSec, defaultAppointmentInBetweenTimeSec } = profileOf(house.db, member)
  const length = item?.durationSec || defaultAppointmentDurationSec || 3600
  const timeZone = businessZone(house.db, member.workspace)
  const tomorrow = laterDay(dayIn(now, timeZone), 1)
  const [start, end] = [tomorrow, laterDay(tomorrow, bookable)].map((day) => momentIn(`${day}T00:00:00`, timeZone).getTime())
  const aroundSec = defaultAppointmentInBetweenTimeSec ?? 0
  return freeSpans(house, member, { start, end }, { except: item?.id, aroundSec }).flatMap((span) => {
    const slots: ScheduleSlot[] = []
    for (let time = Math.ceil(span.start / quarter) * quarter; time + length * 1000 <= span.end; time += Math.max(length * 1000, quarter)) {
      slots.push({ dateTime: new Date(time).toISOString(), durationSec: length })
    }
    return slots
  })
}
