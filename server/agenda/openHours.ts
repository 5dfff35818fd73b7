import * as v from 'valibot'
import type { Span } from '../../model/calendar/spans'
import { openHourExceptionRecord, openHourRecord, type OpenHourException, type OpenHoursAnswer } from '../../model/schedule'
import { moment } from '../../model/record'
import { timeZoneOf } from '../auth/user'
import { sql, type Database } from '../core/database'
import { clockIn, dayIn, laterDay, momentIn } from '../core/days'
import type { House } from '../core/house'
import { ownersOf } from '../core/members'
import { check, forbidden, notFound, Refusal } from '../core/refusal'
import type { MemberAsk } from '../core/route'
import { withoutEmpty } from '../core/withoutEmpty'

/** Weekday and clock time of the business: as moments they would move by an hour whenever clocks change. */
interface Hours { id: number, weekday: number, opens: string, closes: string, active: number }
interface Closure { id: number, user: number | null, opens: string, closes: string, active: number }

const [monday, friday, saturday] = [1, 5, 6]

/** By whose clock a business opens. */
export const businessZone = (db: Database, workspace: number) => timeZoneOf(db, ownersOf(db, workspace)[0])

/** When a business is open, its holidays, and the time off of its members. */
export function openHours({ route, db }: House) {
  db.run(sql`create table if not exists openhour (
    id integer primary key autoincrement, workspace integer not null references workspace, weekday integer not null,
    opens text not null, closes text not null, active integer not null)`)
  db.run(sql`create index if not exists openhour_workspace on openhour (workspace)`)
  // Holidays have no user.
  db.run(sql`create table if not exists closure (
    id integer primary key autoincrement, workspace integer not null references workspace, user integer references user,
    opens text not null, closes text not null, active integer not null)`)
  db.run(sql`create index if not exists closure_workspace on closure (workspace, closes)`)

  /** The whole week, as moments of this one. */
  function weekOf({ caller }: MemberAsk): OpenHoursAnswer {
    const { workspace } = caller
    keepWeek(db, workspace)
    const timeZone = businessZone(db, workspace)
    const today = dayIn(new Date(), timeZone)
    const sunday = laterDay(today, -new Date(today).getUTCDay())
    return {
      weekDays: hoursOf(db, workspace).map(({ id, weekday, opens, closes, active }) => {
        const [from, to] = momentsOf({ opens, closes }, laterDay(sunday, weekday), timeZone)
        return { id, from: from.toISOString(), to: to.toISOString(), active: !!active }
      }),
      readOnly: !caller.isOwner,
    }
  }
  function read({ caller, body }: MemberAsk) {
    const { id, from, to, active } = check(openHourRecord, body)
    if (!from || !to) throw new Refusal(400, 'invalid', from ? 'to' : 'from')
    const [opens, closes] = [from, to].map((time) => clockIn(time, businessZone(db, caller.workspace)))
    return { id, weekday: new Date(`${opens}Z`).getUTCDay(), opens: opens.slice(11), closes: closes.slice(11), active: !!active }
  }

  route('GET openhours', 'owner', weekOf)
  route('PUT openhours', 'owner', (ask) => {
    const { id, weekday, opens, closes, active } = read(ask)
    db.run(sql`update openhour set weekday = ${weekday}, opens = ${opens}, closes = ${closes}, active = ${active}
      where id = ${id} and workspace = ${ask.caller.workspace}`)
    return weekOf(ask)
  })
  route('POST openhours', 'owner', (ask) => {
    const { weekday, opens, closes, active } = read(ask)
    const { workspace } = ask.caller
    if (hoursOf(db, workspace).length >= 100) throw new Refusal(400, 'invalid', 'from')
    db.run(sql`insert into openhour (workspace, weekday, opens, closes, active) values (${workspace}, ${weekday}, ${opens}, ${closes}, ${active})`)
    return weekOf(ask)
  })
  route('DELETE openhours/:id', 'owner', (ask) => {
    db.run(sql`delete from openhour where id = ${ask.params.id} and workspace = ${ask.caller.workspace}`)
    return weekOf(ask)
  })

  const shown = ({ id, opens, closes, active }: Closure): OpenHourException => ({ id, from: opens, to: closes, active: !!active })
  const isPersonal = ({ query }: MemberAsk) => query.personal === 'true'
  const changes = (ask: MemberAsk) => isPersonal(ask) || ask.caller.isOwner

  route('GET openhourexceptions', 'user', (ask) => {
    const { startDate } = check(v.object({ startDate: moment }), withoutEmpty(ask.query))
    const { workspace, user } = ask.caller
    return {
      items: db.all<Closure>(sql`select id, user, opens, closes, active from closure where workspace = ${workspace}
        and user is ${isPersonal(ask) ? user : null} and max(opens, closes) >= ${startDate ?? ''} order by opens, id`).map(shown),
      readOnly: !changes(ask),
    }
  })
  route('POST openhourexceptions', 'user', (ask) => {
    if (!changes(ask)) throw forbidden()
    const { from, to, active } = check(openHourExceptionRecord, ask.body)
    if (!from || !to) throw new Refusal(400, 'invalid', from ? 'to' : 'from')
    const { workspace, user } = ask.caller
    return shown(db.get<Closure>(sql`insert into closure (workspace, user, opens, closes, active)
      values (${workspace}, ${isPersonal(ask) ? user : null}, ${from}, ${to}, ${!!active}) returning id, user, opens, closes, active`)!)
  })

  /** One's own time off, and for owners the holidays. */
  function own({ caller, params }: MemberAsk) {
    const closure = db.get<Closure>(sql`select id, user, opens, closes, active from closure where id = ${params.id} and workspace = ${caller.workspace}`)
    if (!closure) throw notFound()
    if (closure.user === null ? !caller.isOwner : closure.user !== caller.user) throw forbidden()
    return closure
  }
  route('PUT openhourexceptions/:id', 'user', (ask) => {
    const { id, opens, closes } = own(ask)
    const { from, to, active } = check(openHourExceptionRecord, ask.body)
    return shown(db.get<Closure>(sql`update closure set opens = ${from ?? opens}, closes = ${to ?? closes}, active = ${!!active}
      where id = ${id} returning id, user, opens, closes, active`)!)
  })
  route('DELETE openhourexceptions/:id', 'user', (ask) => { db.run(sql`delete from closure where id = ${own(ask).id}`) })
}

/** Until somebody changes them, a business is open from Monday to Friday. */
const usual = Array.from({ length: saturday + 1 }, (_, weekday) =>
  ({ weekday, opens: '08:00:00', closes: '17:00:00', active: Number(weekday >= monday && weekday <= friday) }))

const hoursOf = (db: Database, workspace: number) => db.all<Hours>(sql`
  select id, weekday, opens, closes, active from openhour where workspace = ${workspace} order by weekday, opens, id`)

/** The usual week becomes the business's own when somebody looks at it, so that its hours can be changed. */
function keepWeek(db: Database, workspace: number) {
  if (hoursOf(db, workspace).length) return
  for (const { weekday, opens, closes, active } of usual) {
    db.run(sql`insert into openhour (workspace, weekday, opens, closes, active) values (${workspace}, ${weekday}, ${opens}, ${closes}, ${active})`)
  }
}

/** An end before its start lies on the next day. */
function momentsOf({ opens, closes }: Pick<Hours, 'opens' | 'closes'>, day: string, timeZone?: string) {
  return [momentIn(`${day}T${opens}`, timeZone), momentIn(`${closes > opens ? day : laterDay(day, 1)}T${closes}`, timeZone)]
}

/** When a business is open between two moments. */
export function openSpans(db: Database, workspace: number, { start, end }: Span): Span[] {
  const timeZone = businessZone(db, workspace)
  const own = hoursOf(db, workspace)
  const hours = (own.length ? own : usual).filter(({ active }) => active)
  const spans: Span[] = []
  // Hours that began the evening before reach into the first day.
  for (let day = laterDay(dayIn(new Date(start), timeZone), -1); day <= dayIn(new Date(end), timeZone); day = laterDay(day, 1)) {
    for (const entry of hours.filter(({ weekday }) => weekday === new Date(day).getUTCDay())) {
      const [from, to] = momentsOf(entry, day, timeZone).map((time) => time.getTime())
      if (from < end && to > start) spans.push({ start: Math.max(from, start), end: Math.min(to, end) })
    }
  }
  return spans
}

/** Holidays of the business and time off of a member, from a moment on. */
export const closedSpans = (db: Database, workspace: number, user: number, start: number) => db.all<Closure>(sql`
  select id, user, opens, closes, active from closure
  where workspace = ${workspace} and active and ifnull(user, ${user}) = ${user} and max(opens, closes) > ${new Date(start)}`)
  .map(({ opens, closes }): Span => {
    const [first, last] = [opens, closes].sort().map((time) => Date.parse(time))
    return { start: first, end: last }
  })
