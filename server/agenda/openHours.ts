import * as v from 'valibot'
import type { Span } from '../../model/calendar/spans'
import { openHourRecord, type OpenHoursAnswer } from '../../model/schedule'
import { businessZone, keepZone } from '../business/businessZone'
import { sql, type Database } from '../core/database'
import { clockIn, dayIn, knownZone, laterDay, momentIn } from '../core/days'
import type { Server } from '../core/server'
import { check, HttpError } from '../core/httpError'
import type { MemberContext } from '../core/route'

/** One row of opening hours, in clock times of the business. Stored as moments, they would be an hour off in summer or winter. */
interface Hours { id: number, weekday: number, opens: string, closes: string, active: number }

const [monday, friday, saturday] = [1, 5, 6]

/** Adds the routes for the opening hours of a business. */
export function openHours({ route, db }: Server) {
  db.run(sql`create table if not exists openhour (
    id integer primary key autoincrement, workspace integer not null references workspace, weekday integer not null,
    opens text not null, closes text not null, active integer not null)`)
  db.run(sql`create index if not exists openhour_workspace on openhour (workspace)`)

  /** Returns the opening hours of this week, as moments at which the reader's device shows the clock times of the business. */
  function weekOf(ctx: MemberContext): OpenHoursAnswer {
    const { caller } = ctx
    const { workspace } = caller
    keepWeek(db, workspace)
    const timeZone = readerZone(db, ctx)
    const today = dayIn(new Date(), timeZone)
    const sunday = laterDay(today, -new Date(today).getUTCDay())
    return {
      weekDays: hoursOf(db, workspace).map(({ id, weekday, opens, closes, active }) => {
        const [from, to] = momentsOf({ opens, closes }, laterDay(sunday, weekday), timeZone)
        return { id, from: from.toISOString(), to: to.toISOString(), active: !!active }
      }),
      readOnly: !caller.isOwner, timeZone: businessZone(db, workspace),
    }
  }
  function read(ctx: MemberContext) {
    const { id, from, to, active } = check(openHourRecord, ctx.body)
    if (!from || !to) throw new HttpError(400, 'invalid', from ? 'to' : 'from')
    const [opens, closes] = [from, to].map((time) => clockIn(time, readerZone(db, ctx)))
    return { id, weekday: new Date(`${opens}Z`).getUTCDay(), opens: opens.slice(11), closes: closes.slice(11), active: !!active }
  }

  route('GET openhours', 'owner', weekOf)
  route('PUT openhours', 'owner', (ctx) => {
    const { id, weekday, opens, closes, active } = read(ctx)
    db.run(sql`update openhour set weekday = ${weekday}, opens = ${opens}, closes = ${closes}, active = ${active}
      where id = ${id} and workspace = ${ctx.caller.workspace}`)
    return weekOf(ctx)
  })
  /** Moves the business to another time zone. Its opening hours keep their clock times: 8:00 stays 8:00. */
  route('PUT openhours/zone', 'owner', (ctx) => {
    const { timeZone } = check(v.object({ timeZone: v.string() }), ctx.body)
    if (!knownZone(timeZone)) throw new HttpError(400, 'invalid', 'timeZone')
    db.run(sql`update workspace set timeZone = ${timeZone} where id = ${ctx.caller.workspace}`)
    return weekOf(ctx)
  })
  route('POST openhours', 'owner', (ctx) => {
    const { weekday, opens, closes, active } = read(ctx)
    const { workspace } = ctx.caller
    if (hoursOf(db, workspace).length >= 100) throw new HttpError(400, 'invalid', 'from')
    db.run(sql`insert into openhour (workspace, weekday, opens, closes, active) values (${workspace}, ${weekday}, ${opens}, ${closes}, ${active})`)
    return weekOf(ctx)
  })
  route('DELETE openhours/:id', 'owner', (ctx) => {
    db.run(sql`delete from openhour where id = ${ctx.params.id} and workspace = ${ctx.caller.workspace}`)
    return weekOf(ctx)
  })
}

/** Returns the time zone in which a page shows and sends times of the business: that of the device, else that of the business. */
export const readerZone = (db: Database, { caller, query }: MemberContext) =>
  knownZone(query.timeZone) ?? businessZone(db, caller.workspace)

/** Default opening hours: Monday to Friday from 8:00 to 17:00. */
const usual = Array.from({ length: saturday + 1 }, (_, weekday) =>
  ({ weekday, opens: '08:00:00', closes: '17:00:00', active: Number(weekday >= monday && weekday <= friday) }))

const hoursOf = (db: Database, workspace: number) => db.all<Hours>(sql`
  select id, weekday, opens, closes, active from openhour where workspace = ${workspace} order by weekday, opens, id`)

/** Stores the default opening hours for a business that has none yet, so that they can be changed. */
function keepWeek(db: Database, workspace: number) {
  if (hoursOf(db, workspace).length) return
  for (const { weekday, opens, closes, active } of usual) {
    db.run(sql`insert into openhour (workspace, weekday, opens, closes, active) values (${workspace}, ${weekday}, ${opens}, ${closes}, ${active})`)
  }
  keepZone(db, workspace)
}

/** Returns when a business opens and closes on a day. A closing time before the opening time belongs to the next day. */
function momentsOf({ opens, closes }: Pick<Hours, 'opens' | 'closes'>, day: string, timeZone?: string) {
  return [momentIn(`${day}T${opens}`, timeZone), momentIn(`${closes > opens ? day : laterDay(day, 1)}T${closes}`, timeZone)]
}

/** Returns the periods between two moments in which a business is open. */
export function openSpans(db: Database, workspace: number, { start, end }: Span): Span[] {
  const timeZone = businessZone(db, workspace)
  const own = hoursOf(db, workspace)
  const hours = (own.length ? own : usual).filter(({ active }) => active)
  const spans: Span[] = []
  // Begins one day earlier, because opening hours can end after midnight.
  for (let day = laterDay(dayIn(new Date(start), timeZone), -1); day <= dayIn(new Date(end), timeZone); day = laterDay(day, 1)) {
    for (const entry of hours.filter(({ weekday }) => weekday === new Date(day).getUTCDay())) {
      const [from, to] = momentsOf(entry, day, timeZone).map((time) => time.getTime())
      if (from < end && to > start) spans.push({ start: Math.max(from, start), end: Math.min(to, end) })
    }
  }
  return spans
}
