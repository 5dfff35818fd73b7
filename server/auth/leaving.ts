import { sql, type Database } from '../core/database'

/** Accounts that their users have deleted: for seven days they can be had back. */
export const leavingTable = (db: Database) => db.run(sql`create table if not exists leaving (
  user integer primary key references user, since text not null)`)

/** Signing in keeps the account. Answers whether it was about to go. */
export const keepAccount = (db: Database, user: number) =>
  !!db.get(sql`delete from leaving where user = ${user} returning user`)
