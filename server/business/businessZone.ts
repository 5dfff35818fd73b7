import { timeZoneOf } from '../auth/user'
import { sql, type Database } from '../core/database'
import { knownZone } from '../core/days'
import { ownersOf } from '../core/members'

const ownersZone = (db: Database, workspace: number) => {
  const [owner] = ownersOf(db, workspace)
  return owner ? timeZoneOf(db, owner) : undefined
}

/** Returns the time zone of a business: for its opening hours, the times that it offers, and the dates that its clients read. */
export const businessZone = (db: Database, workspace: number) =>
  knownZone(db.get<{ timeZone: string | null }>(sql`select timeZone from workspace where id = ${workspace}`)?.timeZone ?? undefined)
  ?? ownersZone(db, workspace)

/** Saves the owner's time zone as that of the business, unless it has one already: it doesn't change when the owner travels. */
export const keepZone = (db: Database, workspace: number) =>
  db.run(sql`update workspace set timeZone = ${ownersZone(db, workspace)} where id = ${workspace} and timeZone is null`)
