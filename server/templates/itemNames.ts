import { ItemAccess } from '../../model/documents/productItem'
import { sql, type Database } from '../core/database'

/** Returns the names of services and products by their ids: those of a business, and public ones. */
export const itemNames = (db: Database, workspace: number | undefined, ids: unknown[]) =>
  new Map(db.all<{ id: number, label: string }>(sql`select id, data ->> 'label' as label from item
    where id in (select value from json_each(${ids})) and (workspace = ${workspace} or accessRight = ${ItemAccess.Public})`)
    .map(({ id, label }) => [id, label]))
