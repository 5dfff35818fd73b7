import { timeZoneOf } from '../auth/user'
import { sql, type Database } from '../core/database'
import { knownZone } from '../core/days'
import { ownersOf } from '../core/members'

const ownersZone = (db: Database, workspace: number) => {
  const [owner] = ownersOf(db, workspace)
  return owner ? timeZoneOf(db, owner) : undefined
}

/** By whose clocks a business works: its hours, the times that it offers, and the dates that its clients read. */
export const businessZone = (db: Database, workspace: number) =>
  knownZone(db.get<{ timeZone: string | null }>(sql`select timeZone from workspace where id = ${workspace}`)?.timeZone ?? undefined)
  ?? ownersZone(db, workspace)

/** From now on it stays there, wherever its owner travels. */
export const keepZone = (db: Database, workspace: number) =>
  db.run(sql`update workspace set timeZone = ${ownersZone(db, workspace)} where id = ${workspace} and timeZone is null`)
