import { TeamRole } from '../../model/accessRights'
import { sql, type Database } from '../core/database'

/** Creates the table of accounts that their users have deleted. For seven days, signing in restores them. */
export const leavingTable = (db: Database) => db.run(sql`create table if not exists leaving (
  user integer primary key references user, since text not null)`)

/** Restores a deleted account when its user signs in. Returns whether it was deleted. */
export const keepAccount = (db: Database, user: number) =>
  !!db.get(sql`delete from leaving where user = ${user} returning user`)

/** SQL subquery: the businesses whose owners have all deleted their accounts. The public can't see them until an owner signs in again. */
export const abandoned = sql`(
  select workspace from leaving join member on member.user = leaving.user where role = ${TeamRole.Owner} and not exists (
    select 1 from member as other where other.workspace = member.workspace and role = ${TeamRole.Owner} and user not in (select user from leaving)))`
export const isAbandoned = (db: Database, workspace: number) => !!db.get(sql`select 1 where ${workspace} in ${abandoned}`)
