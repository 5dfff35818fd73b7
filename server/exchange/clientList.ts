import { ClientStatus, ClientType, type Client } from '../../model/client'
import { importColumns, ImportColumn } from '../../model/exchange'
import { sql, type Sql } from '../core/database'
import type { Server } from '../core/server'
import type { MemberContext } from '../core/route'
import { harmless, writeRows } from '../reports/fileOf'
import { ownId } from './existingRecords'
import { columnName } from './listFile'

const portion = 500
const { UniqueId, Comment } = ImportColumn

/** Returns all clients as a CSV file with the columns of the import. When an edited file is imported again, the ids prevent duplicates. */
export async function clientList({ db, clients, notes }: Server, ctx: MemberContext) {
  const columns = importColumns.clientlist
  const isPresent = sql`status is not ${ClientStatus.Deleted}`

  let file = `\uFEFF${writeRows([columns.map(({ id }) => columnName(id, ctx.language))], ctx.language)}`
  for (let last = { found: '', id: 0 }; ;) {
    const rows = db.all<typeof last>(sql`select id, found from client where ${clients.visible(ctx)}
      and parentClientId is null and isFrozen is not 1 and draftOn is null and ${isPresent}
      and found >= ${last.found} and (found > ${last.found} or id > ${last.id}) order by found, id limit ${portion}`)
    if (!rows.length) return file
    last = rows.at(-1)!
    const some = rows.map(({ id }) => id)
    const among = (column: Sql) => sql`${column} in (select value from json_each(${some}))`
    const uniqueIds = new Map(db.all<{ record: number, uniqueId: string }>(sql`
      select record, uniqueId from imported where kind = 'client' and ${among(sql`record`)} and uniqueId is not null`)
      .map(({ record, uniqueId }) => [record, uniqueId]))
    const known = new Map(clients.find(among(sql`id`)).map((client) => [client.id, client]))
    // Only the oldest contact and comment of each client are exported: in the maps, they replace the newer ones.
    const contacts = new Map(clients.find(sql`${among(sql`parentClientId`)} and typeId = ${ClientType.Contact} and ${isPresent} order by id desc`)
      .map((contact) => [contact.parentClientId, contact]))
    const comments = new Map(notes.find(sql`${among(sql`clientId`)} order by id desc`).map(({ clientId, msg }) => [clientId, msg]))
    file += writeRows(some.map((id) => columns.map(({ id: type, field, contact }) => {
      if (type === UniqueId) return harmless(uniqueIds.get(id)) ?? ownId(id)
      if (type === Comment) return harmless(comments.get(id))
      const record: Client | undefined = contact ? contacts.get(id) : known.get(id)
      return harmless(record?.[contact ?? field as keyof Client])
    })), ctx.language)
    // Lets other requests run in between.
    await new Promise(setImmediate)
  }
}
