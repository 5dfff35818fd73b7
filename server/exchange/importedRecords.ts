import { isEditable, isUserOnly } from '../../model/accessRights'
import { ClientStatus } from '../../model/client'
import { ItemAccess } from '../../model/documents/productItem'
import type { Section } from '../../model/user'
import { sql, identifier, type Sql } from '../core/database'
import type { Server } from '../core/server'
import { inBatches } from '../core/batches'
import { isMine } from '../core/rights'
import type { MemberContext } from '../core/route'
import { differs } from '../documents/documentStore'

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

interface Row { record: number, uniqueId: string | null, line: string | null, fields: string, run: number | null, before: string | null }
interface Before { values: Fields, row?: Row }

/** Identifies a line in later imports: by the id that the file gives it, or else by the hash of the file and the line number. */
export interface Place { uniqueId?: string | null, line: string }
/** An existing record for a line that was never imported. Only fields that differ from `last` are written. */
export interface Known { id: number, last: object }

/**
 * Keeps for each imported record the values of the last import. An import writes in batches, so that other requests run in between. Until
 * it ends, all of its changes can be undone.
 */
export function importedRecords(server: Server) {
  const { db, tables } = server
  const kinds = kindsOf(server)
  db.run(sql`create table if not exists imported (
    kind text not null, record integer not null, workspace integer not null references workspace, user integer not null references user,
    uniqueId text, line text, fields text not null, run integer, before text, primary key (record, kind))`)
  db.run(sql`create index if not exists imported_id on imported (workspace, kind, uniqueId) where uniqueId is not null`)
  db.run(sql`create index if not exists imported_line on imported (workspace, kind, line)`)
  db.run(sql`create index if not exists imported_run on imported (run)`)
  db.run(sql`create table if not exists importrun (id integer primary key autoincrement)`)
  tables.push(sql`imported`)

  const write = (kind: KindName, { workspace, user }: MemberContext['caller'], row: Row) => db.run(sql`
    insert or replace into imported (kind, record, workspace, user, uniqueId, line, fields, run, before)
    values (${kind}, ${row.record}, ${workspace}, ${user}, ${row.uniqueId}, ${row.line}, ${row.fields}, ${row.run}, ${row.before})`)

  /** Undoes an import for some of its records. Returns whether there may be more. */
  function takeSomeBack(run: number) {
    const rows = db.all<Row & { kind: KindName }>(sql`select * from imported where run = ${run} limit 100`)
    for (const { kind, record, before } of rows) {
      const { values, row } = JSON.parse(before ?? '{}') as Partial<Before>
      if (values && kinds[kind].get(record)) kinds[kind].put(record, values as never)
      if (!values) db.run(sql`delete from ${identifier(kind)} where id = ${record}`)
      if (row) db.run(sql`update imported set uniqueId = ${row.uniqueId}, line = ${row.line}, fields = ${row.fields}, run = null, before = null
        where kind = ${kind} and record = ${record}`)
      else db.run(sql`delete from imported where kind = ${kind} and record = ${record}`)
    }
    if (!rows.length) db.run(sql`delete from importrun where id = ${run}`)
    return rows.length > 0
  }
  // Undoes imports that were running when the server stopped.
  for (const { id } of db.all<{ id: number }>(sql`select id from importrun`)) while (db.transaction(() => takeSomeBack(id)));

  return {
    /** Begins an import. `end` completes it, and `takeBack` undoes all of its changes. */
    begin({ caller }: MemberContext) {
      const { id: run } = db.get<{ id: number }>(sql`insert into importrun default values returning id`)!
      const { workspace, user, rights } = caller
      const replaced: [KindName, number][] = []

      /** Returns whether the caller may see a record. Imports don't change what colleagues keep to themselves. */
      const isSeen = (kind: KindName, record?: Stored): record is Stored => !!record
        && (isMine(caller, record) || (!isUserOnly(rights[kinds[kind].right]) && record.accessRight !== ItemAccess.User))

      const read = (kind: KindName, id: number) => kinds[kind].get(id) as Stored | undefined
      function find(kind: KindName, { uniqueId, line }: Place) {
        const having = (value: Sql) => db.all<Row>(sql`select * from imported where workspace = ${workspace} and kind = ${kind} and ${value}`)
        // Two queries, so that each can use its own index.
        const rows = [...uniqueId ? having(sql`uniqueId = ${uniqueId}`) : [], ...having(sql`line = ${line}`)]
        for (const row of rows) {
          const record = read(kind, row.record)
          if (isSeen(kind, record)) return { row, record, last: JSON.parse(row.fields) as Fields }
        }
      }
      function findKnown(kind: KindName, known?: Known) {
        const record = known && read(kind, known.id)
        if (!isSeen(kind, record)) return undefined
        return { record, last: known!.last as Fields, row: db.get<Row>(sql`select * from imported where kind = ${kind} and record = ${record.id}`) }
      }

      return {
        /**
         * Creates or updates the record of a line, and returns its id. Only fields that differ from the last import are written, so
         * corrections made since then stay. `fresh` has more fields for a new record, and `known` finds an existing one without an import.
         */
        keep(kind: KindName, place: Place, fields: Fields, { fresh, known }: { fresh?: Fields, known?: () => Known | undefined } = {}) {
          const { add, put, right } = kinds[kind]
          const found = find(kind, place) ?? findKnown(kind, known?.())
          const next = { uniqueId: place.uniqueId ?? found?.row?.uniqueId ?? null, line: place.line, run }
          if (!found) {
            const record = add(caller, { ...fresh, ...fields } as never).id
            write(kind, caller, { ...next, record, fields: JSON.stringify(fields), before: null })
            return record
          }
          const { record, row, last } = found
          const changed = Object.keys(fields).filter((name) => differs(last[name], fields[name]))
          const isSame = row && !changed.length && row.uniqueId === next.uniqueId && row.line === next.line
          if (isSame || record.validated || !isEditable(rights[right], record, user)) return record.id

          const part = (names: string[], of: Fields) => Object.fromEntries(names.map((name) => [name, of[name] ?? null]))
          const written = changed.filter((name) => differs(record[name], fields[name]))
          if (written.length) put(record.id, part(written, fields) as never)
          // A file can have a record twice. To undo the import, the values before the first change are needed.
          const isAgain = row?.run === run
          // Data for undoing earlier imports is dropped: those have ended, and it would grow with each import.
          const former = isAgain ? row.before && JSON.parse(row.before) as Before : { values: {}, row: row && { ...row, before: null } }
          const before = former && JSON.stringify({ row: former.row, values: { ...part(written, record), ...former.values } })
          const importedFields = JSON.stringify({ ...row && JSON.parse(row.fields), ...fields })
          write(kind, caller, { ...next, record: record.id, fields: importedFields, before })
          return record.id
        },

        /**
         * If a line was imported before as another kind of record, marks that record for deletion at the end of the import. Returns false
         * if it was validated and has to stay.
         */
        replace(kind: KindName, place: Place) {
          const former = find(kind, place)?.record
          if (former && !former.validated) replaced.push([kind, former.id])
          return !former?.validated
        },

        end() {
          for (const [kind, id] of replaced) {
            db.run(sql`delete from ${identifier(kind)} where id = ${id}`)
            db.run(sql`delete from imported where kind = ${kind} and record = ${id}`)
          }
          db.run(sql`delete from importrun where id = ${run}`)
        },
        takeBack: () => inBatches(db, () => takeSomeBack(run)),
      }
    },
  }
}
export type ImportedRecords = ReturnType<typeof importedRecords>
export type ImportRun = ReturnType<ImportedRecords['begin']>
