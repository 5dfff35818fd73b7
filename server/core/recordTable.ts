import { identifier, sql, type Database, type Sql } from './database'
import { foundText } from './search'

export interface Columns {
  /** The fields that `where` and `order` of lists name. */
  columns?: string[]
  /** Set where lists show the newest records first, so that a page is found without looking at all of them. */
  newestFirst?: true
  /** The column whose dates lists and sums ask for, so that a month is found without looking at all years: periods: 'startOn' */
  periods?: string
  /**
   * The fields in which a search looks. Together they are the column `found`, without case and accents, the first one in front: so
   * order: sql`found` sorts a list by name.
   */
  search?: string[]
}

/**
 * The table of one kind of record, new or as an older version left it. Answers its name, and what searches look through in a record.
 * `section` is the column that says in which lists a record stands.
 */
export function recordTable(db: Database, name: string, { columns = [], newestFirst, periods, search = [] }: Columns, section?: string) {
  const table = sql`"${identifier(name)}"`
  const foundIn = (entry: object) => foundText(search.map((field) => (entry as Record<string, unknown>)[field]))

  function create() {
    db.run(sql`create table if not exists ${table} (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null)`)
    const present = db.all<{ name: string }>(sql`select name from pragma_table_xinfo(${name})`).map((column) => column.name)
    // The tables of the first versions could not be searched.
    if (!present.includes('found')) {
      db.run(sql`alter table ${table} add column found text not null default ''`)
      db.run(sql`drop index if exists "${identifier(`${name}_list`)}"`)
    }
    const missing = columns.filter((field) => !present.includes(field)).map(identifier)
    for (const field of missing) db.run(sql`alter table ${table} add column "${field}" generated always as (data ->> '${field}') virtual`)
    // Each index holds all columns, so that no list has to open the records that it leaves out. One that begins with `workspace` and lacks
    // a column, or `analyze`, would lead lists astray: they take ten times as long.
    const starts: [string, Sql][] = [
      newestFirst ? ['newest', sql`id, found`] : ['list', sql`found`],
      ...[section, periods].flatMap((field): [string, Sql][] => (field ? [[field, sql`"${identifier(field)}", id, found`]] : [])),
    ]
    for (const [suffix, start] of starts) {
      const index = identifier(`${name}_${suffix}`)
      const listed = columns.filter((field) => field !== suffix).map(identifier)
        .reduce((before, field) => sql`${before}, "${field}"`, sql`workspace, ${start}, user`)
      // An earlier version may have listed other columns, or in another order.
      const made = db.get<{ text: string }>(sql`select sql as text from sqlite_master where name = ${index.text}`)?.text
      if (made && !made.endsWith(`(${listed.text})`)) db.run(sql`drop index "${index}"`)
      db.run(sql`create index if not exists "${index}" on ${table} (${listed})`)
    }
  }

  /** Records that were stored when a search looked in other fields. */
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
