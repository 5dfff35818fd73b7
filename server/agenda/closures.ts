import * as v from 'valibot'
import type { Span } from '../../model/calendar/spans'
import { moment } from '../../model/record'
import { openHourExceptionRecord, type OpenHourException } from '../../model/schedule'
import { businessZone } from '../business/businessZone'
import { sql, type Database } from '../core/database'
import { atClock } from '../core/days'
import type { Server } from '../core/server'
import { check, forbidden, notFound, HttpError } from '../core/httpError'
import type { MemberContext } from '../core/route'
import { withoutEmpty } from '../core/withoutEmpty'
import { readerZone } from './openHours'

interface Closure { id: number, user: number | null, opens: string, closes: string, active: number }

/** Adds the routes for the holidays of a business and the time off of its members. */
export function closures({ route, db }: Server) {
  // A row without a user is a holiday of the whole business.
  db.run(sql`create table if not exists closure (
    id integer primary key autoincrement, workspace integer not null references workspace, user integer references user,
    opens text not null, closes text not null, active integer not null)`)
  db.run(sql`create index if not exists closure_workspace on closure (workspace, closes)`)

  // The time zones of the reader and of the business. Times are converted between them, so that both show the same clock times.
  const zones = (ctx: MemberContext) => [readerZone(db, ctx), businessZone(db, ctx.caller.workspace)] as const
  function shown(ctx: MemberContext, { id, opens, closes, active }: Closure): OpenHourException {
    const [here, there] = zones(ctx)
    return { id, from: atClock(opens, there, here), to: atClock(closes, there, here), active: !!active }
  }
  function read(ctx: MemberContext) {
    const { from, to, active } = check(openHourExceptionRecord, ctx.body)
    return { opens: from && atClock(from, ...zones(ctx)), closes: to && atClock(to, ...zones(ctx)), active: !!active }
  }
  const isPersonal = ({ query }: MemberContext) => query.personal === 'true'
  const changes = (ctx: MemberContext) => isPersonal(ctx) || ctx.caller.isOwner

  route('GET openhourexceptions', 'user', (ctx) => {
    const { startDate } = check(v.object({ startDate: moment }), withoutEmpty(ctx.query))
    const { workspace, user } = ctx.caller
    return {
      items: db.all<Closure>(sql`select id, user, opens, closes, active from closure where workspace = ${workspace}
        and user is ${isPersonal(ctx) ? user : null} and max(opens, closes) >= ${startDate ?? ''} order by opens, id`).map((closure) => shown(ctx, closure)),
      readOnly: !changes(ctx),
    }
  })
  route('POST openhourexceptions', 'user', (ctx) => {
    if (!changes(ctx)) throw forbidden()
    const { opens, closes, active } = read(ctx)
    if (!opens || !closes) throw new HttpError(400, 'invalid', opens ? 'to' : 'from')
    const { workspace, user } = ctx.caller
    return shown(ctx, db.get<Closure>(sql`insert into closure (workspace, user, opens, closes, active)
      values (${workspace}, ${isPersonal(ctx) ? user : null}, ${opens}, ${closes}, ${active}) returning id, user, opens, closes, active`)!)
  })

  /** Returns the entry that a request names. Members may only change their own time off, and only owners may change holidays. */
  function own({ caller, params }: MemberContext) {
    const closure = db.get<Closure>(sql`select id, user, opens, closes, active from closure where id = ${params.id} and workspace = ${caller.workspace}`)
    if (!closure) throw notFound()
    if (closure.user === null ? !caller.isOwner : closure.user !== caller.user) throw forbidden()
    return closure
  }
  route('PUT openhourexceptions/:id', 'user', (ctx) => {
    const { id, opens, closes } = own(ctx)
    const next = read(ctx)
    return shown(ctx, db.get<Closure>(sql`update closure set opens = ${next.opens ?? opens}, closes = ${next.closes ?? closes}, active = ${next.active}
      where id = ${id} returning id, user, opens, closes, active`)!)
  })
  route('DELETE openhourexceptions/:id', 'user', (ctx) => { db.run(sql`delete from closure where id = ${own(ctx).id}`) })
}

const day = 86_400_000

/**
 * Returns the holidays of the business and the time off of a member that end after `start`.
 * With the same moment for begin and end, such as December 25, a closure lasts that day.
 */
export const closedSpans = (db: Database, workspace: number, user: number, start: number) => db.all<Closure>(sql`
  select id, user, opens, closes, active from closure
  where workspace = ${workspace} and active and ifnull(user, ${user}) = ${user} and max(opens, closes) > ${new Date(start - day)}`)
  .map(({ opens, closes }): Span => {
    const [first, last] = [opens, closes].sort().map((time) => Date.parse(time))
    return { start: first, end: last === first ? first + day : last }
  })
