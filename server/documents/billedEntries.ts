import { ProjectStatus } from '../../model/documents/projectStatus'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { identifier, sql, type Database } from '../core/database'
import type { House } from '../core/house'

/** The status of the invoices that bill some entries, by the ids of the invoices. */
export const billedStates = (db: Database, invoices: unknown[]) =>
  new Map(db.all<{ id: number, status: ProjectStatus, statusModifiedOn: string }>(sql`
    select id, status, data ->> 'statusModifiedOn' as statusModifiedOn from project where id in (select value from json_each(${invoices}))`)
    .map(({ id, ...state }) => [id, state]))

/** Of hours, expenses and mileages: no invoice bills them, or a canceled one. That one has them again when it goes on after all. */
export const isUnbilled = sql`(invoiceId is null or exists (select 1 from project where project.id = invoiceId and project.status = ${ProjectStatus.Canceled}))`

/** Hours, expenses and mileages name the invoice that bills them. When it is deleted, they can be billed again. */
export function freeWithInvoice({ db, documents }: House, table: string) {
  for (const [name, column] of [['project', 'projectId'], ['invoice', 'invoiceId']]) {
    db.run(sql`create index if not exists ${identifier(`${table}_${name}`)} on ${identifier(table)} (${identifier(column)}) where ${identifier(column)} is not null`)
  }
  documents.moved.push(({ id }) => {
    if (documents.get(id)?.status !== ProjectStatus.Deleted) return
    db.run(sql`update ${identifier(table)} set data = json_remove(data, '$.invoiceId') where invoiceId = ${id}`)
  })
}

/** Who takes a line off an invoice can bill later what it held. */
export function freeWithLine(db: Database, invoice: number, { entries }: ShoppingItem) {
  for (const [table, id] of (entries ?? []).map((entry) => entry.split(' '))) {
    if (!['worklog', 'expense', 'mileage'].includes(table)) continue
    db.run(sql`update ${identifier(table)} set data = json_remove(data, '$.invoiceId') where id = ${Number(id)} and invoiceId = ${invoice}`)
  }
}
