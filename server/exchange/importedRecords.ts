import { isEditable, isUserOnly } from '../../model/accessRights'
import { ClientStatus } from '../../model/client'
import { ItemAccess } from '../../model/documents/productItem'
import type { Section } from '../../model/user'
import { differs } from '../../model/objects'
import { sql, identifier } from '../core/database'
import type { Server } from '../core/server'
import { isMine } from '../core/rights'
import type { Caller } from '../core/callers'

export type Fields = Record<string, unknown>
type Stored = Fields & { id: number, userId: number }

/** How an import reads and writes one kind of record. */
interface Kind {
  right: Section
  get: (id: number) => object | undefined
  add: (owner: { workspace: number, user: number }, fields: never) => { id: number }
  put: (id: number, fields: never) => unknown
}
export type KindName = 'client' | 'comment' | 'item' | 'expense' | 'payment'

function kindsOf({ db, clients, notes, items, money }: Server): Record<KindName, Kind> {
  return {
    client: {
      ...clients, right: 'clients',
      get(id) {
        const client = clients.get(id)
        return client?.status === ClientStatus.Deleted ? undefined : client
      },
    },
    comment: { ...notes, right: 'clients' },
    item: { ...items, right: 'items' },
    expense: { ...money.expenses, right: 'expenses' },
    payment: {
      right: 'incomes',
      get: (id) => db.get<object>(sql`select id, user as userId, name, charged, paidOn, validated from payment where id = ${id}`),
      add: ({ workspace, user }, { name, charged, paidOn }: Fields) => db.get<{ id: number }>(sql`
        insert into payment (workspace, user, type, charged, fee, tip, paidOn, approved, validated, name)
        values (${workspace}, ${user}, 'debit', ${charged}, 0, 0, ${paidOn}, 1, 0, ${name}) returning id`)!,
      put(id, fields: Fields) {
        for (const [name, value] of Object.entries(fields)) db.run(sql`update payment set ${identifier(name)} = ${value} where id = ${id}`)
      },
    },
  }
}

/** Identifies a line in later imports: by the id that the file gives it, or else by the hash of the file and the line number. */
export interface Place { uniqueId?: string | null, line: string }
/** An existing record. Only fields that differ from `last` are written: by default, the values that it got from the last import. */
export interface Known { id: number, last?: Fields }
/** SQL: the name that the last import gave a record. */
export const importedName = sql`ifnull(fields ->> 'name', fields ->> 'label')`
/** Returns a code as spreadsheets save it: without the zeros at its beginning. Other values stay as they are. */
export const withoutZeros = (value: unknown) => (typeof value === 'string' ? value.replace(/^0+/, '') : value)
interface SaveOptions {
  /** More fields for a new record. */
  fresh?: Fields
  /** Finds an existing record for a line that was never imported. */
  known?: () => Known | undefined
}

/**
 * Saves the records of imported lines, and keeps for each the values of its last import. So lines can be imported again at any time: each
 * finds its record, and only fields that differ from the last import are written.
 */
export function importedRecords(server: Server) {
  const { db, tables } = server
  const kinds = kindsOf(server)
  db.run(sql`create table if not exists imported (
    kind text not null, record integer not null, workspace integer not null references workspace, user integer not null references user,
    uniqueId text, line text, fields text not null, primary key (record, kind))`)
  db.run(sql`create index if not exists imported_id on imported (workspace, kind, uniqueId) where uniqueId is not null`)
  db.run(sql`create index if not exists imported_line on imported (workspace, kind, line)`)
  db.run(sql`create index if not exists imported_name on imported (workspace, kind, ${importedName})`)
  tables.push(sql`imported`)

  return (caller: Caller) => {
    const { workspace, user, rights } = caller

    /** Returns a record if the caller may see it. Imports don't change what colleagues keep to themselves. */
    function read(kind: KindName, id?: number) {
      const { get, right } = kinds[kind]
      const record = id && get(id) as Stored | undefined
      if (record && (isMine(caller, record) || (!isUserOnly(rights[right]) && record.accessRight !== ItemAccess.User))) return record
    }

    /** Returns the record that an earlier import made of a line. */
    const find = (kind: KindName, { uniqueId, line }: Place): Known | undefined => db.all<{ id: number }>(sql`
      select record as id from imported where workspace = ${workspace} and kind = ${kind} and uniqueId = ${uniqueId}
      union all select record from imported where workspace = ${workspace} and kind = ${kind} and line = ${line}`)
      .find(({ id }) => read(kind, id))
    /** Returns the values that a record got from its last import. */
    const lastOf = (kind: KindName, id: number): Fields => JSON.parse(db.get<{ fields: string }>(sql`
      select fields from imported where record = ${id} and kind = ${kind}`)?.fields ?? '{}')

    return {
      /** Creates or updates the record of a line, and returns its id. Corrections made since the last import stay. */
      save(kind: KindName, place: Place, fields: Fields, { fresh, known }: SaveOptions = {}) {
        const { add, put, right } = kinds[kind]
        const found = find(kind, place) ?? known?.()
        const record = read(kind, found?.id)
        if (record && (record.validated || !isEditable(rights[right], record, user))) return record.id

        const id = record?.id ?? add(caller, { ...fresh, ...fields } as never).id
        const last = found?.last ?? lastOf(kind, id)
        // A code that has only lost its zeros in a spreadsheet isn't changed.
        const isChanged = ([name, value]: [string, unknown]) =>
          differs(last[name], value) && differs(record![name], value) && differs(withoutZeros(record![name]), value)
        const changed = record ? Object.entries(fields).filter(isChanged) : []
        if (changed.length) put(id, Object.fromEntries(changed) as never)
        db.run(sql`insert into imported (kind, record, workspace, user, uniqueId, line, fields)
          values (${kind}, ${id}, ${workspace}, ${user}, ${place.uniqueId}, ${place.line}, ${fields})
          on conflict do update set
          uniqueId = ifnull(excluded.uniqueId, uniqueId), line = excluded.line, fields = json_patch(fields, excluded.fields)`)
        return id
      },

      /** Deletes the record that an earlier import made of a line. Returns false if it was validated and has to stay. */
      remove(kind: KindName, place: Place) {
        const record = read(kind, find(kind, place)?.id)
        if (record?.validated) return false
        db.run(sql`delete from ${identifier(kind)} where id = ${record?.id}`)
        db.run(sql`delete from imported where kind = ${kind} and record = ${record?.id}`)
        return true
      },
    }
  }
}
export type ImportedRecords = ReturnType<ReturnType<typeof importedRecords>>
