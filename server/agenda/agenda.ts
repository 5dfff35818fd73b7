import * as v from 'valibot'
import type { AgendaAnswer, AgendaItem, AgendaUser } from '../../model/agenda'
import { FocusPriority } from '../../model/focus'
import { moment, optionalNumber } from '../../model/record'
import { timeZoneOf } from '../auth/user'
import { allOf, sql } from '../core/database'
import { dayIn, laterDay, momentIn } from '../core/days'
import type { Server } from '../core/server'
import { writtenFor } from '../core/members'
import { check } from '../core/httpError'
import type { MemberContext } from '../core/route'
import { withoutEmpty } from '../core/withoutEmpty'
import { onDocument } from '../documents/documentStore'
import { colleaguesIn, membersOf } from '../team/colleagues'
import { calendarOf, shownMembers, type Shown } from './shownMembers'

const querySchema = v.object({
  startDate: moment, endDate: moment, projectId: optionalNumber, clientId: optionalNumber, impersonateUserId: optionalNumber,
  impersonateGroupId: optionalNumber,
})
const { AgendaNextTodayEvents } = FocusPriority
/** Maximum number of appointments in the attention list, so that its other entries stay visible. */
const maxInFocus = 20

/** Adds the routes for appointments, and today's appointments to the attention list. */
export function agenda({ route, db, agenda, attention }: Server) {
  /** Returns the members whose calendars are shown, with their color and the last position of their phone while they worked here. */
  function usersOf({ caller }: MemberContext, whose: Shown): AgendaUser[] {
    const shown = shownMembers(db, caller, whose)
    return membersOf(db, colleaguesIn(db, caller.workspace), () => false).flatMap(({ userId: id, userName, color }) => {
      const userId = Number(id)
      if (!shown.includes(userId)) return []
      const last = db.get<{ latitude: number, longitude: number, endOn: number }>(sql`
        select latitude, longitude, endOn from movement where user = ${userId} and workspace = ${caller.workspace} order by startOn desc limit 1`)
      return [{
        userId, userName, color,
        ...last && { latitude: last.latitude, longitude: last.longitude, lastLocDateTime: new Date(last.endOn).toISOString() },
      }]
    })
  }

  route('GET agenda', 'agenda', (ctx): AgendaAnswer => {
    const { query } = ctx
    const { startDate, endDate, projectId, clientId, ...whose } = check(querySchema, withoutEmpty(query))
    const isNarrow = whose.impersonateUserId || whose.impersonateGroupId
    const { items } = agenda.list(ctx, {
      where: allOf(
        startDate && endDate && sql`endDate > ${startDate} and startDate < ${endDate} and ${startDate} < ${endDate}`,
        isNarrow && calendarOf(db, ctx.caller.workspace, shownMembers(db, ctx.caller, whose)),
        !projectId && query.includeDraft !== 'true' && agenda.isPlanned,
        projectId && onDocument(projectId), clientId && sql`clientId = ${clientId}`,
      ),
      order: sql`startDate`,
    })
    return { items: items as AgendaItem[], ...query.noUsers !== 'true' && { users: usersOf(ctx, whose) } }
  })

  route('GET agenda/:id', 'anyone', (ctx) => agenda.read(ctx, ctx.params.id))
  route('POST agenda', 'agenda', (ctx) => agenda.create(ctx, ctx.body, writtenFor(db, ctx, 'agenda')))
  route('PUT agenda/:id', 'agenda', (ctx) => agenda.change(ctx, ctx.params.id, ctx.body))
  route('DELETE agenda/:id', 'agenda', (ctx) => agenda.remove(ctx, ctx.params.id, ctx.query.serie === 'true', ctx.query.deleteJob === 'true'))

  attention.push((ctx) => {
    const now = new Date()
    const timeZone = timeZoneOf(db, ctx.caller.user)
    const midnight = momentIn(`${laterDay(dayIn(now, timeZone), 1)}T00:00:00`, timeZone)
    const { items } = agenda.list(ctx, {
      // Only the user's own appointments: those of colleagues could fill the list.
      where: sql`endDate > ${now} and startDate < ${midnight} and ${agenda.takesPlace} and ${agenda.isPlanned}
        and ${calendarOf(db, ctx.caller.workspace, [ctx.caller.user])}`,
      order: sql`startDate`, take: maxInFocus,
    })
    return (items as AgendaItem[]).map(({ id, title, clientName, clientId, propertyId, projectId, bindToProject, ...item }) => ({
      focusType: 'agenda-event', id, priority: AgendaNextTodayEvents, img: 'agenda', date: item.startDate, durationSec: item.durationSec,
      clientId, propertyId, projectId, bindToProject, ...title ? { title, msg: clientName } : { title: clientName },
    }))
  })
}
