import { ProjectStatus } from '../../model/documents/projectStatus'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import type { House } from '../core/house'
import { invoicesFor, isBilled, payerOf } from './billedWork'
import { estimatesBilledBy, jobsBilledBy } from './bills'
import { isJob, madeFrom, sourcesOf } from './madeFrom'

const { Done, Invoiced } = ProjectStatus

/** Resets the status of jobs and estimates that no invoice bills, so that they can be invoiced again. */
export function freeWork({ db, documents }: House, jobs: number[], estimates: number[]) {
  const related = estimates.flatMap((estimate) => [...madeFrom(db, estimate, isJob), ...sourcesOf(db, estimate, isJob)])
  for (const job of new Set([...jobs, ...related])) {
    if (documents.get(job)?.status === Invoiced && !isBilled(db, job)) documents.put(job, { status: Done })
  }
  for (const estimate of estimates.filter((estimate) => !invoicesFor(db, estimate).length)) {
    const { status, formerStatus } = documents.get(estimate)!
    if (status === Invoiced && formerStatus != null) documents.put(estimate, { status: formerStatus })
  }
}

/** Sets the client of an invoice that has none, if all of the billed work belongs to the same client. */
export function giveToPayer({ db, documents }: House, invoice: number) {
  const clientId = payerOf(db, invoice)
  if (clientId && !documents.get(invoice)!.clientId) documents.put(invoice, { clientId })
}

/** Makes the jobs and estimates available again that some lines billed. Must be called when lines are removed from an invoice. */
export function freeWithLines(house: House, invoice: number, lines: ShoppingItem[]) {
  const held = new Set(lines.flatMap(({ entries }) => entries ?? []))
  if (!held.size) return
  const freed = (kind: string, still: number[]) => [...held].filter((entry) => entry.startsWith(kind))
    .map((entry) => Number(entry.slice(kind.length))).filter((id) => !still.includes(id))
  const estimates = freed('estimate', estimatesBilledBy(house.db, invoice))
  freeWork(house, freed('project', jobsBilledBy(house.db, invoice)), estimates)
  // Payments on these estimates must not count on this invoice any more.
  for (const id of estimates) house.payments.settle(id)
  giveToPayer(house, invoice)
}
