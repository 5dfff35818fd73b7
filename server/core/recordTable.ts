import { identifier, sql, type Database, type Sql } from './database'
import { foundText } from './search'

export interface Columns {
  /** Fields that `where` and `order` of lists can use as columns. */
  columns?: string[]
  /** For lists that show the newest records first: adds an index, so that a page is found without reading all records. */
  newestFirst?: true
  /** Date column by which lists and sums select a period. Its index finds a month without reading all years: periods: 'startOn' */
  periods?: string
  /**
   * Fields in which searches look. Their text is stored in the column `found`, in lower case and without accents. The first field comes
   * first, so order: sql`found` sorts a list by name.
   */
  search?: string[]
}

/** A stored record: its fields are in `data`, as JSON. */
export interface Row { id: number, workspace: number, user: number, share: string | null, data: string }

export const recordOf = <Entry>({ id, user, share, data }: Row) =>
  ({ ...JSON.parse(data), id, userId: user, shareId: share ?? undefined }) as Entry

/**
 * Creates the table for one kind of record, or updates the table of an older version. Returns its name, and the function that makes the
 * text for the column `found`. `section` is the column that says to which lists a record belongs, such as `typeId`; it gets an index.
 */
export function recordTable(db: Database, name: string, { columns = [], newestFirst, periods, search = [] }: Columns, section?: string) {
  const table = sql`"${identifier(name)}"`
  const foundIn = (entry: object) => foundText(search.map((field) => (entry as Record<string, unknown>)[field]))

  function create() {
    db.run(sql`create table if not exists ${table} (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null)`)
    const present = db.all<{ name: string }>(sql`select name from pragma_table_xinfo(${name})`).map((column) => column.name)
    // Tables of the first versions have no column `found`.
    if (!present.includes('found')) {
      db.run(sql`alter table ${table} add column found text not null default ''`)
      db.run(sql`drop index if exists "${identifier(`${name}_list`)}"`)
    }
    const missing = columns.filter((field) => !present.includes(field)).map(identifier)
    for (const field of missing) db.run(sql`alter table ${table} add column "${field}" generated always as (data ->> '${field}') virtual`)
    // Each index contains all columns, so that lists can filter without reading the records. An index that begins with `workspace` but
    // lacks a column makes SQLite choose slow queries (ten times slower), and so does `analyze`.
    const starts: [string, Sql][] = [
      newestFirst ? ['newest', sql`id, found`] : ['list', sql`found`],
      ...[section, periods].flatMap((field): [string, Sql][] => (field ? [[field, sql`"${identifier(field)}", id, found`]] : [])),
    ]
    for (const [suffix, start] of starts) {
      const index = identifier(`${name}_${suffix}`)
      const listed = columns.filter((field) => field !== suffix).map(identifier)
        .reduce((before, field) => sql`${before}, "${field}"`, sql`workspace, ${start}, user`)
      // The index of an earlier version may have other columns, or another order.
      const made = db.get<{ text: string }>(sql`select sql as text from sqlite_master where name = ${index.text}`)?.text
      if (made && !made.endsWith(`(${listed.text})`)) db.run(sql`drop index "${index}"`)
      db.run(sql`create index if not exists "${index}" on ${table} (${listed})`)
    }
  }

  /** Fills the column `found` anew when the list of searched fields has changed. */
  function findAnew() {
    db.run(sql`create table if not exists searched (name text primary key, fields text not null)`)
    const fields = search.join()
    if (db.get<{ fields: string }>(sql`select fields from searched where name = ${name}`)?.fields === fields) return
    for (const { id } of db.all<{ id: number }>(sql`select id from ${table}`)) {
      const { data } = db.get<{ data: string }>(sql`select data from ${table} where id = ${id}`)!
      db.run(sql`update ${table} set found = ${foundIn(JSON.parse(data))} where id = ${id}`)
    }
    db.run(sql`insert or replace into searched values (${name}, ${fields})`)
  }

  db.transaction(() => {
    create()
    findAnew()
  })
  return { table, foundIn }
}
