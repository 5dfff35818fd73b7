import { sql, type Database, type Sql } from './database'

/** Returns the names of records by their ids, without those of other businesses. */
export const namesIn = (db: Database, workspace: number, table: Sql, ids: unknown[]) => new Map(db.all<{ id: number, name: string | null }>(sql`
  select id, data ->> 'name' as name from ${table} where workspace = ${workspace} and id in (select value from json_each(${ids}))`)
  .map(({ id, name }) => [id, name]))
