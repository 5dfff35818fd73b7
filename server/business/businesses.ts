import * as v from 'valibot'
import { requiredNumber } from '../../model/record'
import { sql, type Database } from '../core/database'
import type { Server, ServerCore } from '../core/server'
import { isMember } from '../core/members'
import { check, forbidden } from '../core/httpError'

/**
 * Returns the workspaces between which a user can switch, in the order in which they joined them; none if they have no described business.
 * Workspaces without a described business are included if they contain records, such as those from before the user joined an employer, or
 * if the user works there now (`here`) and must find the way to the others.
 */
export function businessesOf({ db, tables }: Pick<ServerCore, 'db' | 'tables'>, user: number, here: number) {
  const all = db.all<{ id: number, isDescribed: 0 | 1 }>(sql`
    select workspace.id, business is not null as isDescribed from member join workspace on workspace.id = workspace
    where user = ${user} order by member.id`)
  const hasRecords = (id: number) => tables.some((table) => db.get(sql`select 1 from ${table} where workspace = ${id} limit 1`))
  const isAlone = !all.some(({ isDescribed }) => isDescribed)
  return isAlone ? [] : all.filter(({ id, isDescribed }) => isDescribed || id === here || hasRecords(id)).map(({ id }) => id)
}

export const workIn = (db: Database, user: number, workspace: number) =>
  db.run(sql`update user set workspace = ${workspace} where id = ${user}`)

/** Adds the routes for users with several businesses, who work in one at a time. */
export function businesses(server: Server) {
  const { route, db } = server
  route('GET userbusinesses', 'user', ({ caller }) => ({ businesses: businessesOf(server, caller.user, caller.workspace).map((id) => ({ id })) }))
  route('POST userbusiness', 'account', ({ caller, query }) => {
    const { activateBusinessId } = check(v.object({ activateBusinessId: requiredNumber }), query)
    if (!isMember(db, activateBusinessId, caller.user)) throw forbidden()
    workIn(db, caller.user, activateBusinessId)
  })
}
