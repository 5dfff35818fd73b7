import { ProjectStatus } from '../../model/documents/projectStatus'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import type { House } from '../core/house'
import { invoicesOf, isBilled, jobsFrom, jobsOf, payerOf, takeOff } from './billedWork'

const { Done, Invoiced } = ProjectStatus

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

/** An invoice that bills the work of one client alone is theirs. */
export function giveToPayer({ db, documents }: House, invoice: number) {
  const clientId = payerOf(db, invoice)
  if (clientId && !documents.get(invoice)!.clientId) documents.put(invoice, { clientId })
}

/** Who takes a line off an invoice, or the section of a job, can bill later what it held. */
export function freeWithLine(house: House, invoice: number, { entries }: ShoppingItem) {
  if (!entries?.length) return
  const jobs = jobsOf(house.db, invoice).filter((job) => entries.includes(`project ${job}`))
  const estimates = jobs.flatMap((job) => takeOff(house.db, invoice, job))
  freeWork(house, jobs, estimates)
  // What was paid on them waits for the next invoice.
  for (const id of estimates) house.payments.settle(id)
  giveToPayer(house, invoice)
}
