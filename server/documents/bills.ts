import { isVisible } from '../../model/accessRights'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { Caller } from '../core/callers'
import { identifier, sql, type Database } from '../core/database'

const { Canceled, Deleted } = ProjectStatus

/** One that still bills its work. */
export const isInvoice = sql`typeId = ${ProjectType.Invoice} and replacedBy is null and status not in (${Canceled}, ${Deleted})`

/**
 * What invoices bill. That line 12 of invoice 3 bills the hours 7 is the row (3, 12, 'worklog', 7), which goes with the line. Each line
 * of a job names the job as 'project', and the estimates behind it. What an invoice was made of as a whole has no line: it stays billed,
 * however the invoice is rewritten.
 */
export function billTable(db: Database) {
  db.run(sql`create table if not exists bill (
    invoice integer not null references project on delete cascade, line integer references shoppingitem on delete cascade,
    kind text not null, record integer not null)`)
  db.run(sql`create index if not exists bill_invoice on bill (invoice)`)
  db.run(sql`create index if not exists bill_line on bill (line)`)
  db.run(sql`create index if not exists bill_record on bill (record, kind)`)
}

/** `entries` are "worklog 7", "project 3". */
export const addBills = (db: Database, invoice: number, line: number | null, entries: string[]) => db.run(sql`
  insert into bill (invoice, line, kind, record)
  select ${invoice}, ${line}, substr(value, 1, instr(value, ' ') - 1), cast(substr(value, instr(value, ' ')) as integer) from json_each(${entries})`)

type Kind = 'project' | 'estimate'
/** The jobs or estimates that an invoice bills, and the invoices that bill some of them. */
export const recordsIn = (db: Database, invoice: number, kind: Kind) =>
  db.all<{ record: number }>(sql`select distinct record from bill where invoice = ${invoice} and kind = ${kind} order by record`).map(({ record }) => record)
export const billsOver = (kind: Kind, records: number[]) =>
  sql`select invoice from bill where record in (select value from json_each(${records})) and kind = ${kind}`

/** Of hours, expenses and mileages: no invoice bills them, or a canceled one. That one has them again when it goes on after all. */
export const isUnbilled = (table: 'worklog' | 'expense' | 'mileage') => sql`not exists (
  select 1 from bill join project on project.id = invoice where record = ${identifier(table)}.id and kind = ${table} and ${isInvoice})`

/** The invoice that bills each of some entries, the newest first, else a canceled one; none for who may see no invoices. */
export const invoicesOver = (db: Database, { rights }: Caller, table: 'worklog' | 'expense' | 'mileage', ids: number[]) =>
  new Map(db.all<{ id: number, invoiceId: number, status: ProjectStatus, statusModifiedOn: string }>(sql`
    select record as id, invoice as invoiceId, status, data ->> 'statusModifiedOn' as statusModifiedOn
    from bill join project on project.id = invoice
    where ${isVisible(rights.invoices)} and record in (select value from json_each(${ids})) and kind = ${table}
      and replacedBy is null and status <> ${Deleted}
    order by status <> ${Canceled}, invoice`).map(({ id, ...bill }) => [id, bill]))
