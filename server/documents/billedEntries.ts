import { ProjectStatus } from '../../model/documents/projectStatus'
import { identifier, sql, type Database } from '../core/database'
import type { House } from '../core/house'

/** The status of the invoices that bill some entries, by the ids of the invoices. */
export const billedStates = (db: Database, invoices: unknown[]) =>
  new Map(db.all<{ id: number, status: ProjectStatus, statusModifiedOn: string }>(sql`
    select id, status, data ->> 'statusModifiedOn' as statusModifiedOn from project where id in (select value from json_each(${invoices}))`)
    .map(({ id, ...state }) => [id, state]))

/** Hours, expenses and mileages name the invoice that bills them. When it is deleted or canceled, they can be billed again. */
export function freeWithInvoice({ db, documents }: House, table: string) {
  documents.moved.push(({ id }) => {
    const status = documents.get(id)?.status
    if (status !== ProjectStatus.Deleted && status !== ProjectStatus.Canceled) return
    db.run(sql`update ${identifier(table)} set data = json_remove(data, '$.invoiceId') where invoiceId = ${id}`)
  })
}
