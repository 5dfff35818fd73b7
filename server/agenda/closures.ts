import * as v from 'valibot'
import type { Span } from '../../model/calendar/spans'
import { moment } from '../../model/record'
import { openHourExceptionRecord, type OpenHourException } from '../../model/schedule'
import { sql, type Database } from '../core/database'
import type { House } from '../core/house'
import { check, forbidden, notFound, Refusal } from '../core/refusal'
import type { MemberAsk } from '../core/route'
import { withoutEmpty } from '../core/withoutEmpty'

interface Closure { id: number, user: number | null, opens: string, closes: string, active: number }

/** The holidays of a business, and the time off of its members. */
export function closures({ route, db }: House) {
  // Holidays have no user.
  db.run(sql`create table if not exists closure (
    id integer primary key autoincrement, workspace integer not null references workspace, user integer references user,
    opens text not null, closes text not null, active integer not null)`)
  db.run(sql`create index if not exists closure_workspace on closure (workspace, closes)`)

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

/** Holidays of the business and time off of a member, from a moment on. */
export const closedSpans = (db: Database, workspace: number, user: number, start: number) => db.all<Closure>(sql`
  select id, user, opens, closes, active from closure
  where workspace = ${workspace} and active and ifnull(user, ${user}) = ${user} and max(opens, closes) > ${new Date(start)}`)
  .map(({ opens, closes }): Span => {
    const [first, last] = [opens, closes].sort().map((time) => Date.parse(time))
    return { start: first, end: last }
  })
