import { sql, type Database, type Sql } from './database'

/** Returns the workspace of a record: workspaceOf(db, sql`project`, project.id) */
export const workspaceOf = (db: Database, table: Sql, id: number) =>
  db.get<{ workspace: number }>(sql`select workspace from ${table} where id = ${id}`)!.workspace
