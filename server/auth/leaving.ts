import { TeamRole } from '../../model/accessRights'
import { sql, type Database } from '../core/database'

/** Accounts that their users have deleted: for seven days they can be had back. */
export const leavingTable = (db: Database) => db.run(sql`create table if not exists leaving (
  user integer primary key references user, since text not null)`)

/** Signing in keeps the account. Answers whether it was about to go. */
export const keepAccount = (db: Database, user: number) =>
  !!db.get(sql`delete from leaving where user = ${user} returning user`)

/** The businesses whose owners have all deleted their accounts, for a query. Strangers find them no more; signing in brings them back. */
export const abandoned = sql`(
  select workspace from leaving join member on member.user = leaving.user where role = ${TeamRole.Owner} and not exists (
    select 1 from member as other where other.workspace = member.workspace and role = ${TeamRole.Owner} and user not in (select user from leaving)))`
export const isAbandoned = (db: Database, workspace: number) => !!db.get(sql`select 1 where ${workspace} in ${abandoned}`)
