import { isVisible } from '../../model/accessRights'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { Caller } from '../core/callers'
import { identifier, sql, type Database } from '../core/database'

const { Canceled, Deleted } = ProjectStatus

/** SQL condition: the document is an invoice that still counts (not replaced, canceled or deleted). */
export const isInvoice = sql`typeId = ${ProjectType.Invoice} and replacedBy is null and status not in (${Canceled}, ${Deleted})`

/**
 * Creates the table of what invoices bill. The row (3, 12, 'worklog', 7) means: line 12 of invoice 3 bills the hours 7. The row is deleted
 * with its line. A line for a job has a row for the job (kind 'project') and one for each estimate behind it. If an invoice was made from a
 * whole document, or a job from the invoice, the row has no line: that document stays billed, whichever lines the invoice has.
 */
export function billTable(db: Database) {
  db.run(sql`create table if not exists bill (
    invoice integer not null references project on delete cascade, line integer references shoppingitem on delete cascade,
    kind text not null, record integer not null)`)
  db.run(sql`create index if not exists bill_invoice on bill (invoice)`)
  db.run(sql`create index if not exists bill_line on bill (line)`)
  db.run(sql`create index if not exists bill_record on bill (record, kind)`)
}

/** Notes what an invoice bills in a line, or as a whole if `line` is null. Entries look like "worklog 7" or "project 3". */
export const addBills = (db: Database, invoice: number, line: number | null, entries: string[]) => db.run(sql`
  insert into bill (invoice, line, kind, record)
  select ${invoice}, ${line}, substr(value, 1, instr(value, ' ') - 1), cast(substr(value, instr(value, ' ')) as integer) from json_each(${entries})`)

const recordsIn = (db: Database, invoice: number, kind: 'project' | 'estimate') =>
  db.all<{ record: number }>(sql`select distinct record from bill where invoice = ${invoice} and kind = ${kind} order by record`).map(({ record }) => record)
export const estimatesBilledBy = (db: Database, invoice: number) => recordsIn(db, invoice, 'estimate')
export const jobsBilledBy = (db: Database, invoice: number) => recordsIn(db, invoice, 'project')

/** SQL condition for hours, expenses and mileages: no invoice bills them. Canceled invoices only count again when they are reopened. */
export const isUnbilled = (table: 'worklog' | 'expense' | 'mileage') => sql`not exists (
  select 1 from bill join project on project.id = invoice where record = ${identifier(table)}.id and kind = ${table} and ${isInvoice})`

/**
 * Returns the newest invoice that bills each of these entries, or a canceled one if there is no other. Returns nothing to callers who may
 * not see invoices. The best invoice is sorted last, because later rows replace earlier ones in the map.
 */
export const invoicesOver = (db: Database, { rights }: Caller, table: 'worklog' | 'expense' | 'mileage', ids: number[]) =>
  new Map(db.all<{ id: number, invoiceId: number, status: ProjectStatus, statusModifiedOn: string }>(sql`
    select record as id, invoice as invoiceId, status, data ->> 'statusModifiedOn' as statusModifiedOn
    from bill join project on project.id = invoice
    where ${isVisible(rights.invoices)} and record in (select value from json_each(${ids})) and kind = ${table}
      and replacedBy is null and status <> ${Deleted}
    order by status <> ${Canceled}, invoice`).map(({ id, ...bill }) => [id, bill]))
