import { sql, type Database } from '../core/database'
import type { ServerCore } from '../core/server'
import { ownBusiness } from '../core/members'

/**
 * Creates the table of confirmed email addresses: the user has opened a link that was sent there, or another sign-in provider knows the
 * address. Other addresses prove nothing, since anybody can register with them. A changed address must be confirmed again.
 */
export const addressTable = (db: Database) => db.run(sql`create table if not exists ownaddress (
  user integer primary key references user, email text not null collate nocase)`)

export function confirmAddress({ db, addressConfirmed }: ServerCore, user: number) {
  db.run(sql`insert or replace into ownaddress select id, email from user where id = ${user}`)
  for (const follow of addressConfirmed) follow(user)
}

/**
 * Returns the account with this email address, if the address is confirmed. `workspace` is the user's own business or, without one, the
 * business in which they work.
 */
export function accountOf(db: Database, email: string) {
  const account = db.get<{ workspace: number, user: number }>(sql`
    select workspace, id as user from user join ownaddress on user = id and ownaddress.email = user.email where user.email = ${email}`)
  return account && { ...account, workspace: ownBusiness(db, account.user) ?? account.workspace }
}
