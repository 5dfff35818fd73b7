import { sql, type Database } from '../core/database'
import type { Frame } from '../core/frame'

/**
 * Anybody can create an account with the address of somebody else. Here stand the accounts that have shown that theirs is their own:
 * they got a mail there, or another provider knows them. Who changes the address shows it again.
 */
export const addressTable = (db: Database) => db.run(sql`create table if not exists ownaddress (
  user integer primary key references user, email text not null collate nocase)`)

export function showAddress({ db, addressShown }: Frame, user: number) {
  db.run(sql`insert or replace into ownaddress select id, email from user where id = ${user}`)
  for (const follow of addressShown) follow(user)
}

/** The account to which an address belongs for certain. */
export const accountOf = (db: Database, email: string) => db.get<{ workspace: number, user: number }>(sql`
  select workspace, id as user from user join ownaddress on user = id and ownaddress.email = user.email where user.email = ${email}`)
