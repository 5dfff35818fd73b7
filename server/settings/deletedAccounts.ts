import { join } from 'node:path'
import { dropFile } from '../attachments/files'
import { identifier, sql, type Database, type Sql } from '../core/database'
import type { Server } from '../core/server'
import { inBatches } from '../core/batches'
import { ownersOf, userNames } from '../core/members'

const patience = 7 * 24 * 3600_000

/** Removes the data of accounts that were deleted a week ago. Signing in before that restores the account. */
export function deletedAccounts({ db, settings, closing }: Server) {
  const folder = join(settings.data, 'uploads')
  let last = Promise.resolve()

  const report = (failure: unknown) => console.error('A deleted account could not be removed:', failure)
  async function removeAll() {
    const isDue = sql`since < ${new Date(Date.now() - patience)}`
    for (const { user } of db.all<{ user: number }>(sql`select user from leaving where ${isDue}`)) {
      // Removing an account can take minutes. Meanwhile, the next user may have signed in again.
      if (!db.get(sql`select 1 from leaving where user = ${user} and ${isDue}`)) continue
      // An account that fails doesn't stop the removal of the others.
      await removeAccount(db, folder, user).catch(report)
    }
  }
  const next = () => (last = last.then(removeAll).catch(report))
  const timer = setInterval(next, 3600_000)
  void next()
  closing.push(() => {
    clearInterval(timer)
    return last
  })
}

/** Removes the data of one account. Safe to repeat: if the server stops meanwhile, the next try removes the rest. */
async function removeAccount(db: Database, folder: string, user: number) {
  const keys = keysOf(db)
  const workspaces = db.transaction(() => {
    // Includes businesses that the user has left. Those with other owners keep the user's records and name.
    const all = db.all<{ workspace: number }>(sql`select workspace from colleague where user = ${user}`).map(({ workspace }) => workspace)
    const own = all.filter((workspace) => String(ownersOf(db, workspace)) === String(user))
    const keepsName = own.length < all.length
    db.run(sql`update user set guest = null, name = null, email = null, password = null, provider = null, location = null,
      settings = ${keepsName ? { firstName: userNames(db, [user]).get(user) } : {}} where id = ${user}`)
    db.run(sql`update landing set user = null where user = ${user}`)
    if (!keepsName) db.run(sql`delete from message where user = ${user} or receiver = ${user}`)
    for (const table of tablesWith(db, 'user')) {
      if (!['message', 'leaving'].includes(table) && !tablesWith(db, 'workspace').includes(table)) remove(db, keys, table, sql`user = ${user}`)
    }
    db.run(sql`delete from favourite where user = ${user}`)
    const isOwn = sql`workspace in (select value from json_each(${own}))`
    db.run(sql`update colleague set deleted = 1, data = '{}' where user = ${user} and not ${isOwn}`)
    // Without members, nobody can write to these workspaces. The user's own entry stays until the end, so that a repeated try finds them.
    db.run(sql`delete from colleague where ${isOwn} and user is not ${user}`)
    return own
  })

  for (const workspace of workspaces) await removeRecords(db, folder, workspace)
  db.transaction(() => {
    db.run(sql`delete from colleague where user = ${user} and not deleted`)
    db.run(sql`delete from leaving where user = ${user}`)
  })
}

async function removeRecords(db: Database, folder: string, workspace: number) {
  const keys = keysOf(db)
  const files = db.all<{ file: number }>(sql`select distinct file from upload where workspace = ${workspace} and file is not null`)
  db.run(sql`delete from message where channel in (select id from channel where workspace = ${workspace})
    or client in (select id from client where workspace = ${workspace})`)
  for (const table of tablesWith(db, 'workspace')) {
    if (['user', 'colleague'].includes(table)) continue
    const all = sql`workspace = ${workspace}`
    await inBatches(db, () => {
      const isLarge = hasRowids(db, table)
      remove(db, keys, table, isLarge ? sql`rowid in (select rowid from "${identifier(table)}" where ${all} limit 50)` : all)
      return isLarge && !!db.get(sql`select 1 from "${identifier(table)}" where ${all}`)
    })
  }
  db.run(sql`update workspace set business = null, tax = null where id = ${workspace}`)
  for (const { file } of files) await dropFile(db, folder, file)
}

const tablesWith = (db: Database, column: string) => db.all<{ name: string }>(sql`
  select item.name from sqlite_master as item join pragma_table_info(item.name) as "column"
  where item.type = 'table' and "column".name = ${column}`).map(({ name }) => name)

const hasRowids = (db: Database, table: string) => !!db.get(sql`select 1 from pragma_table_list where name = ${table} and wr = 0`)

interface Key { child: string, column: string, parent: string, to: string | null }
/** Returns all foreign keys of the database. */
const keysOf = (db: Database) => db.all<Key>(sql`
  select item.name as child, "from" as "column", "table" as parent, "to" from sqlite_master as item join pragma_foreign_key_list(item.name)
  where item.type = 'table'`)

/** Deletes rows, after the rows of other tables that refer to them. */
function remove(db: Database, keys: Key[], table: string, where: Sql) {
  for (const { child, column, to } of keys.filter(({ parent }) => parent === table)) {
    const named = sql`select "${identifier(to ?? 'id')}" from "${identifier(table)}" where ${where}`
    remove(db, keys, child, sql`"${identifier(column)}" in (${named})`)
  }
  db.run(sql`delete from "${identifier(table)}" where ${where}`)
}
