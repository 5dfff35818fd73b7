import { sql, type Database, type Sql } from './database'

/** What records of a business are called, by their ids. Those of others stay unnamed, whoever writes down their ids. */
export const namesIn = (db: Database, workspace: number, table: Sql, ids: unknown[]) => new Map(db.all<{ id: number, name: string | null }>(sql`
  select id, data ->> 'name' as name from ${table} where workspace = ${workspace} and id in (select value from json_each(${ids}))`)
  .map(({ id, name }) => [id, name]))
