import { isEditable, isUserOnly } from '../../model/accessRights'
import { ClientStatus } from '../../model/client'
import { ItemAccess } from '../../model/documents/productItem'
import type { Section } from '../../model/user'
import { sql, identifier, type Sql } from '../core/database'
import type { House } from '../core/house'
import { inPortions } from '../core/inPortions'
import { isMine } from '../core/rights'
import type { MemberAsk } from '../core/route'
import { differs } from '../documents/documentStore'

export type Fields = Record<string, unknown>
type Stored = Fields & { id: number, userId: number }

/** A kind of record that lines of a file become. */
interface Kind {
  right: Section
  get: (id: number) => object | undefined
  add: (owner: { workspace: number, user: number }, fields: never) => { id: number }
  put: (id: number, fields: never) => unknown
}
export type KindName = 'client' | 'comment' | 'item' | 'expense' | 'payment'

function kindsOf({ db, clients, notes, items, money }: House): Record<KindName, Kind> {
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

/** What makes a line the same one in another import: the id that the file gives it, else its file and number. */
export interface Place { uniqueId?: string | null, line: string }
/** A record that no import has made. `last` is what its user knows of it; what a line says besides is written. */
export interface Known { id: number, last: object }

/**
 * The records that imports have made or changed, each with what the last import said. An import writes in portions, so that others are
 * answered in between; what it has changed can be taken back until it ends.
 */
export function importedRecords(house: House) {
  const { db, tables } = house
  const kinds = kindsOf(house)
  db.run(sql`create table if not exists imported (
    kind text not null, record integer not null, workspace integer not null references workspace, user integer not null references user,
    uniqueId text, line text, fields text not null, run integer, before text, primary key (record, kind))`)
  db.run(sql`create index if not exists imported_id on imported (workspace, kind, uniqueId) where uniqueId is not null`)
  db.run(sql`create index if not exists imported_line on imported (workspace, kind, line)`)
  db.run(sql`create index if not exists imported_run on imported (run)`)
  db.run(sql`create table if not exists importrun (id integer primary key autoincrement)`)
  tables.push(sql`imported`)

  const write = (kind: KindName, { workspace, user }: MemberAsk['caller'], row: Row) => db.run(sql`
    insert or replace into imported (kind, record, workspace, user, uniqueId, line, fields, run, before)
    values (${kind}, ${row.record}, ${workspace}, ${user}, ${row.uniqueId}, ${row.line}, ${row.fields}, ${row.run}, ${row.before})`)

  /** Takes some records of an import back, and tells whether there are more. */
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
  // The server ended while somebody imported.
  for (const { id } of db.all<{ id: number }>(sql`select id from importrun`)) while (db.transaction(() => takeSomeBack(id)));

  return {
    /** One import of somebody. It counts once `end` was called; `takeBack` leaves everything as it was. */
    begin({ caller }: MemberAsk) {
      const { id: run } = db.get<{ id: number }>(sql`insert into importrun default values returning id`)!
      const { workspace, user, rights } = caller
      const replaced: [KindName, number][] = []

      /** Nobody writes into what a colleague keeps to themselves. */
      const isSeen = (kind: KindName, record?: Stored): record is Stored => !!record
        && (isMine(caller, record) || (!isUserOnly(rights[kinds[kind].right]) && record.accessRight !== ItemAccess.User))

      const read = (kind: KindName, id: number) => kinds[kind].get(id) as Stored | undefined
      function find(kind: KindName, { uniqueId, line }: Place) {
        const having = (value: Sql) => db.all<Row>(sql`select * from imported where workspace = ${workspace} and kind = ${kind} and ${value}`)
        // Each by its own index.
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
         * Makes or changes the record of a line, and answers its id. Only what differs from the last import is written: what somebody has
         * corrected since then stays. `fresh` is what a new one has besides.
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
          // A file may name a record twice: what it was before the first time counts.
          const isAgain = row?.run === run
          // What the import before that had changed can't be taken back any more. Kept as well, it would double with each import.
          const former = isAgain ? row.before && JSON.parse(row.before) as Before : { values: {}, row: row && { ...row, before: null } }
          const before = former && JSON.stringify({ row: former.row, values: { ...part(written, record), ...former.values } })
          const said = JSON.stringify({ ...row && JSON.parse(row.fields), ...fields })
          write(kind, caller, { ...next, record: record.id, fields: said, before })
          return record.id
        },

        /** Lets go at the end what a line was before it became another kind of record. False when that has to stay. */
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
        takeBack: () => inPortions(db, () => takeSomeBack(run)),
      }
    },
  }
}
export type ImportedRecords = ReturnType<typeof importedRecords>
export type ImportRun = ReturnType<ImportedRecords['begin']>
