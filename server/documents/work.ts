import { isVisible } from '../../model/accessRights'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { isOffer, isWork, ProjectType } from '../../model/documents/projectType'
import type { Caller } from '../core/callers'
import { identifier, sql, type Database } from '../core/database'

const { Canceled, Deleted } = ProjectStatus

/** SQL condition: the document is an invoice that still counts (not replaced, canceled or deleted). */
export const isInvoice = sql`typeId = ${ProjectType.Invoice} and replacedBy is null and status not in (${Canceled}, ${Deleted})`

/**
 * Creates the table of the work that is in documents:
 * - (3, 12, 'line', 5): line 12 of document 3 is for the same work as line 5, from which it was first copied. A new line names itself.
 * - (3, 12, 'worklog', 7), or 'expense' or 'mileage': line 12 is for the hours 7.
 * - (3, 12, 'project', 9): line 12 is for job 9, which has no lines.
 * - (3, 12, 'estimate', 1): payments on estimate 1 count for line 12, whatever has become of the lines of the estimate.
 *
 * These rows are deleted with their line. Rows without a line are for the whole document: each job and estimate names itself, and each job
 * the estimates from which it was made. An invoice that was made from a whole document names all work of that document, so it still bills
 * this work when some of its lines are removed. If each line of an estimate became a job, its invoice only bills the lines that it has.
 */
export function workTable(db: Database) {
  db.run(sql`create table if not exists work (
    document integer not null references project on delete cascade, line integer references shoppingitem on delete cascade,
    kind text not null, record integer not null)`)
  db.run(sql`create index if not exists work_document on work (document)`)
  db.run(sql`create index if not exists work_line on work (line)`)
  db.run(sql`create index if not exists work_record on work (record, kind)`)
}

/** Reads entries such as "worklog 7" or "line 5" as rows of `kind` and `record`. */
export const entryRows = (entries: string[]) => sql`
  select substr(value, 1, instr(value, ' ') - 1) as kind, cast(substr(value, instr(value, ' ')) as integer) as record from json_each(${entries})`

/** Notes which work is in a line or, if `line` is null, in a document as a whole. */
export const addWork = (db: Database, document: number, line: number | null, entries: string[]) => db.run(sql`
  insert into work (document, line, kind, record) select ${document}, ${line}, kind, record from (${entryRows(entries)})`)

/** Notes the work of a new job or estimate as a whole: payments on an estimate count for its own work. */
export function addOwnWork(db: Database, { id, typeId }: { id: number, typeId?: ProjectType | null }) {
  if (isOffer(typeId) || isWork(typeId)) addWork(db, id, null, [`project ${id}`, ...isOffer(typeId) ? [`estimate ${id}`] : []])
}

/** Notes that a job or invoice was made from another document, so that payments on the same estimates count for both. */
export const inheritEstimates = (db: Database, document: number, source: number) => db.run(sql`
  insert into work (document, kind, record) select distinct ${document}, kind, record from work where document = ${source} and kind = 'estimate'`)

/** Notes that an invoice was made from a whole job or estimate: its work on the invoice stays billed when lines are removed. */
export const billWhole = (db: Database, invoice: number, source: number) => db.run(sql`
  insert into work (document, kind, record) select distinct document, kind, record from work where line in (
    select line from work where document = ${invoice} and (kind, record) in (
      select kind, record from work where document = ${source} and kind <> 'estimate'))
  union select ${invoice}, kind, record from work where document = ${source} and kind = 'project' and not exists (
    select 1 from work where document = ${source} and line is not null)`)

/** SQL condition for hours, expenses and mileages: no invoice bills them. Canceled invoices only count again when they are reopened. */
export const isUnbilled = (table: 'worklog' | 'expense' | 'mileage') => sql`not exists (
  select 1 from work join project on project.id = document where record = ${identifier(table)}.id and kind = ${table} and ${isInvoice})`

/**
 * Returns the newest invoice that bills each of these entries, or a canceled one if there is no other. Returns nothing to callers who may
 * not see invoices. The best invoice is sorted last, because later rows replace earlier ones in the map.
 */
export const invoicesOver = (db: Database, { rights }: Caller, table: 'worklog' | 'expense' | 'mileage', ids: number[]) =>
  new Map(db.all<{ id: number, invoiceId: number, status: ProjectStatus, statusModifiedOn: string }>(sql`
    select record as id, document as invoiceId, status, data ->> 'statusModifiedOn' as statusModifiedOn
    from work join project on project.id = document
    where ${isVisible(rights.invoices)} and record in (select value from json_each(${ids})) and kind = ${table}
      and typeId = ${ProjectType.Invoice} and replacedBy is null and status <> ${Deleted}
    order by status <> ${Canceled}, invoiceId`).map(({ id, ...bill }) => [id, bill]))
