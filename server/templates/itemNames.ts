import { ItemAccess } from '../../model/documents/productItem'
import { sql, type Database } from '../core/database'

/** Returns the names of services and products by their ids: those of a business, also deleted ones, and public ones. */
export function itemNames(db: Database, workspace: number | undefined, ids: unknown[]) {
  const isWanted = sql`id in (select value from json_each(${ids}))`
  const found = db.all<{ id: number, label: string }>(sql`
    select id, data ->> 'label' as label from item where ${isWanted} and (workspace = ${workspace} or accessRight = ${ItemAccess.Public})
    union all select id, label from formeritem where ${isWanted} and workspace = ${workspace}`)
  return new Map(found.map(({ id, label }) => [id, label]))
}
