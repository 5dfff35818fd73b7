import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'

export type Database = Sqlite.Database

/** The one file that keeps everything. What a request was answered survives a loss of power. */
export function openDatabase(folder: string): Database {
  mkdirSync(folder, { recursive: true })
  const db = new Sqlite(join(folder, 'bildora.sqlite'))
  db.pragma('journal_mode = WAL')
  db.pragma('synchronous = FULL')
  db.pragma('foreign_keys = ON')
  return db
}
