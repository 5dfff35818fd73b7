import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { identifier, sql, type Database } from '../core/database'
import type { House } from '../core/house'
import { billedIn, invoicesOf, isBilled, isInvoice, jobsFrom, jobsOf, takeOff } from './billedWork'
import { isResumed } from './documentRules'

const { Canceled, Deleted, Done, Invoiced } = ProjectStatus

/** The status of the invoices that bill some entries, by the ids of the invoices. */
export const billedStates = (db: Database, invoices: unknown[]) =>
  new Map(db.all<{ id: number, status: ProjectStatus, statusModifiedOn: string }>(sql`
    select id, status, data ->> 'statusModifiedOn' as statusModifiedOn from project where id in (select value from json_each(${invoices}))`)
    .map(({ id, ...state }) => [id, state]))

/** Of hours, expenses and mileages: no invoice bills them, or a canceled one. That one has them again when it goes on after all. */
export const isUnbilled = sql`(invoiceId is null or exists (select 1 from project where project.id = invoiceId and project.status = ${Canceled}))`

/**
 * An invoice no longer bills some of its entries. Where another one holds them, too, or another of its lines, they stay billed; else they
 * can be billed again, unless the invoice `keeps` them until then.
 */
function release(db: Database, invoice: number, table: string, { where = sql`1`, keeps = false } = {}) {
  const entries = db.all<{ id: number, entry: string }>(sql`
    select id, ${`${table} `} || id as entry from ${identifier(table)} where invoiceId = ${invoice} and ${where}`)
  if (!entries.length) return
  const holders = new Map(db.all<{ entry: string, holder: number }>(sql`
    select held.value as entry, max(project.id) as holder
    from shoppingitem as line join project on project.id = line.project, json_each(line.data, '$.entries') as held
    where line.data ->> 'entries' is not null and ${isInvoice}
      and project.workspace = (select workspace from project as own where own.id = ${invoice})
      and held.value in (select value from json_each(${entries.map(({ entry }) => entry)})) group by held.value`)
    .map(({ entry, holder }) => [entry, holder]))
  for (const { id, entry } of entries) {
    const holder = holders.get(entry)
    if (holder || !keeps) db.run(sql`update ${identifier(table)} set data = json_patch(data, ${{ invoiceId: holder ?? null }}) where id = ${id}`)
  }
}

/** A canceled invoice goes on: whatever took its place is gone, and with it the name of the invoice on its entries. */
const holdAgain = (db: Database, invoice: number, table: string) => db.run(sql`
  update ${identifier(table)} set data = json_set(data, '$.invoiceId', ${invoice}) where ${isUnbilled}
    and workspace = (select workspace from project where id = ${invoice})
    and ${`${table} `} || id in (${billedIn(sql`${invoice}`)})`)

/** Hours, expenses and mileages name the invoice that bills them. When it is deleted, they can be billed again. */
export function freeWithInvoice({ db, documents }: House, table: string) {
  for (const [name, column] of [['project', 'projectId'], ['invoice', 'invoiceId']]) {
    db.run(sql`create index if not exists ${identifier(`${table}_${name}`)} on ${identifier(table)} (${identifier(column)}) where ${identifier(column)} is not null`)
  }
  db.run(sql`create index if not exists shoppingitem_entries on shoppingitem (project) where data ->> 'entries' is not null`)
  documents.moved.push(({ id, typeId, status }, former) => {
    if (typeId !== ProjectType.Invoice) return
    if (isResumed(status, former)) holdAgain(db, id, table)
    if (status === Deleted || status === Canceled) release(db, id, table, { keeps: status === Canceled })
  })
}

/** Jobs and estimates that no invoice bills any more can be invoiced again. */
export function freeWork({ db, documents }: House, jobs: number[], estimates: number[]) {
  for (const job of new Set([...jobs, ...estimates.flatMap((estimate) => jobsFrom(db, estimate))])) {
    if (documents.get(job)?.status === Invoiced && !isBilled(db, job)) documents.put(job, { status: Done })
  }
  for (const estimate of estimates.filter((estimate) => !invoicesOf(db, estimate).length)) {
    const { status, formerStatus } = documents.get(estimate)!
    if (status === Invoiced && formerStatus != null) documents.put(estimate, { status: formerStatus })
  }
}

/** Who takes a line off an invoice, or the section of a job, can bill later what it held. */
export function freeWithLine(house: House, invoice: number, { entries }: ShoppingItem) {
  if (!entries?.length) return
  for (const table of ['worklog', 'expense', 'mileage']) {
    release(house.db, invoice, table, { where: sql`${`${table} `} || id in (select value from json_each(${entries}))` })
  }
  const jobs = jobsOf(house.db, invoice).filter((job) => entries.includes(`project ${job}`))
  const estimates = jobs.flatMap((job) => takeOff(house.db, invoice, job))
  freeWork(house, jobs, estimates)
  // What was paid on them waits for the next invoice.
  if (estimates.length) for (const id of [invoice, ...estimates]) house.payments.settle(id)
}
