import ical, { foldLines, ICalCalendarMethod, ICalEvent, ICalEventStatus } from 'ical-generator'
import { isVisible } from '../../model/accessRights'
import { AgendaStatus } from '../../model/agenda'
import { addDays } from '../../model/dates/dates'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { profileOf, userName } from '../core/members'
import { notFound } from '../core/httpError'
import { senderName } from '../share/share'
import { calendarOf } from './shownMembers'

const daysBack = 31
const addressFields = ['addressLine1', 'addressLine2', 'city', 'state', 'zipCode'] as const
const statuses: Partial<Record<AgendaStatus, ICalEventStatus>> = {
  [AgendaStatus.Confirmed]: ICalEventStatus.CONFIRMED, [AgendaStatus.ToConfirm]: ICalEventStatus.TENTATIVE,
  [AgendaStatus.Canceled]: ICalEventStatus.CANCELLED,
}

/** Returns the text of an event. Only long lines are folded, because the library needs seconds to check thousands of short ones. */
const textOf = (event: ICalEvent) =>
  event.toString().split('\r\n').map((line) => (Buffer.byteLength(line) > 74 ? foldLines(line) : line)).join('\r\n')

/** Adds the route by which calendar programs load a user's appointments. The address is secret, as they don't sign in. */
export function calendarFeed({ route, db, agenda, clients }: Server) {
  db.run(sql`create index if not exists user_calendar on user (settings ->> 'iCalendarShareId') where settings ->> 'iCalendarShareId' is not null`)

  route('GET /calendar/:shareId', 'public', ({ params }, reply) => {
    const reader = db.get<{ id: number }>(sql`select id from user
      where settings ->> 'iCalendarShareId' = ${params.shareId} and settings ->> 'iCalendarEnabled'`)
    // The appointments of all businesses in which the user works, whichever is open in the application.
    const places = db.all<{ user: number, workspace: number }>(sql`select user, workspace from member where user = ${reader?.id} order by id`)
      .map((member) => ({ ...member, rights: profileOf(db, member) })).filter(({ rights }) => isVisible(rights.agenda))
    if (!places.length) throw notFound()
    const name = places.length === 1 ? senderName(db, places[0]) : userName(db, reader!.id)
    const calendar = ical({ name: name || 'Bildora', method: ICalCalendarMethod.PUBLISH })
    const events: string[] = []
    for (const { user: member, workspace, rights } of places) {
      const items = agenda.find(sql`workspace = ${workspace} and ${calendarOf(db, workspace, [member])} and ${agenda.isPlanned}
        and endDate > ${addDays(new Date(), -daysBack)} and status <> ${AgendaStatus.ToSchedule} order by startDate`)
      const known = new Map(clients.find(sql`id in (
        select value from json_each(${items.flatMap(({ clientId, propertyId }) => [clientId, propertyId])}))`).map((entry) => [entry.id, entry]))
      for (const { id, startDate, endDate, title, comment, clientId, propertyId, status } of items) {
        const visited = known.get(clientId!)
        const place = known.get(propertyId!) ?? visited
        const client = isVisible(rights.clients) ? visited : undefined
        events.push(textOf(new ICalEvent({
          // An end has to be later than the start.
          id: `${id}@bildora`, start: startDate!, ...endDate! > startDate! && { end: endDate! }, summary: title || client?.name || '',
          description: [client?.name, client?.tel1, comment].filter(Boolean).join('\n'),
          location: place && addressFields.map((field) => place[field]).filter(Boolean).join(', '),
          status: statuses[status!],
        }, calendar)))
      }
    }
    const text = calendar.toString().replace(/END:VCALENDAR$/, (end) => `${events.join('')}${end}\r\n`)
    // Some programs refuse the whole calendar because of one control character, which was pasted into a title.
    return reply.type('text/calendar; charset=utf-8').send(text.replace(/(?![\t\r\n])\p{Cc}/gu, ' '))
  })
}
