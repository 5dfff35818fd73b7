import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'

/** A query or a piece of one; only sql`` and word() make them. */
class Sql {
  constructor(readonly text: string, readonly values: unknown[]) {}
}
export type { Sql }

/** A query with its values in place: sql`select * from user where id = ${id}`. Values reach the database as parameters, never
 *  as text; lists and records go as JSON, so a list is asked by: in (select value from json_each(${ids})). */
export function sql(texts: TemplateStringsArray, ...values: unknown[]) {
  const all: unknown[] = []
  const text = texts.reduce((before, after, i) => {
    const value = values[i - 1]
    if (value instanceof Sql) {
      all.push(...value.values)
      return before + value.text + after
    }
    all.push(bound(value))
    return `${before}?${after}`
  })
  return new Sql(text, all)
}

function bound(value: unknown) {
  if (value === undefined) return null
  if (typeof value === 'boolean') return Number(value)
  if (value instanceof Date) return value.toISOString()
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : value
}

/** The name of a table or column inside a query. */
export function word(name: string) {
  if (!/^\w+$/.test(name)) throw new Error(`No name for a table or column: ${name}`)
  return new Sql(name, [])
}

/** Text as people compare it: without case and accents. */
export const plain = (text: unknown) => String(text ?? '').normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** The one file that keeps everything. What a request was answered survives a loss of power. */
export function openDatabase(folder: string) {
  mkdirSync(folder, { recursive: true })
  const file = join(folder, 'bildora.sqlite')
  const sqlite = new Sqlite(file, { timeout: 1000 })
  try {
    // One server alone: a second one would write over what this one has read.
    sqlite.pragma('locking_mode = EXCLUSIVE')
    sqlite.pragma('journal_mode = WAL')
  } catch (failure) {
    throw new Error(`${file}: ${(failure as Error).message}`)
  }
  sqlite.pragma('synchronous = FULL')
  sqlite.pragma('foreign_keys = ON')
  // holds(name, 'electricite') finds "Électricité Roy"; order by plain(name) puts it between "Eaton" and "Faber".
  sqlite.function('plain', { deterministic: true }, plain)
  sqlite.function('holds', { deterministic: true }, (text, part) => Number(plain(text).includes(plain(part))))

  const statements = new Map<string, Sqlite.Statement>()
  function prepare({ text }: Sql) {
    const statement = statements.get(text) ?? sqlite.prepare(text)
    statements.set(text, statement)
    return statement
  }
  const all = <Row>(query: Sql) => prepare(query).all(...query.values) as Row[]
  return {
    all,
    /** The first row. The query runs to its end all the same: only there a change that returns its row is kept, or fails. */
    get: <Row>(query: Sql) => all<Row>(query).at(0),
    run: (query: Sql) => { prepare(query).run(...query.values) },
    /** All of the changes or none of them. */
    together: <T>(work: () => T) => sqlite.transaction(work)(),
    close: () => { sqlite.close() },
  }
}
export type Database = ReturnType<typeof openDatabase>
