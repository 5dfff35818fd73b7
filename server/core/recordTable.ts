import { sql, identifier, type Database } from './database'
import { foundText } from './search'

export interface Columns {
  /** The fields that `where` and `order` of lists name. */
  columns?: string[]
  /** Set where lists show the newest records first, so that a page is found without looking at all of them. */
  newestFirst?: true
  /**
   * The fields in which a search looks. Together they are the column `found`, without case and accents, the first one in front: so
   * order: sql`found` sorts a list by name.
   */
  search?: string[]
}

/** The table of one kind of record, new or as an older version left it. Answers its name, and what searches look through in a record. */
export function recordTable(db: Database, name: string, { columns = [], newestFirst, search = [] }: Columns) {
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
    // One index over all of them, so that no list has to open the records that it leaves out.
    const index = identifier(`${name}_${newestFirst ? 'newest' : 'list'}`)
    const start = newestFirst ? sql`workspace, id, found, user` : sql`workspace, found, user`
    const listed = columns.map(identifier).reduce((before, field) => sql`${before}, "${field}"`, start)
    // An earlier version may have listed other columns, or in another order.
    const made = db.get<{ text: string }>(sql`select sql as text from sqlite_master where name = ${index.text}`)?.text
    if (made && !made.endsWith(`(${listed.text})`)) db.run(sql`drop index "${index}"`)
    db.run(sql`create index if not exists "${index}" on ${table} (${listed})`)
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
