import { ProjectStatus } from '../../model/documents/projectStatus'
import { isOffer, ProjectType } from '../../model/documents/projectType'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { sql, type Database } from '../core/database'
import type { Server } from '../core/server'
import { billedBy, documentsWith, isBilled, payerOf } from './billedWork'
import { isResumed } from './documentStatus'
import { isEstimate, madeFrom, sourcesOf } from './madeFrom'
import { addWork, isInvoice } from './work'

const { Canceled, Declined, Deleted, Done, Invoiced } = ProjectStatus

/** Sets the status of jobs and estimates to Invoiced when all of their work is billed, and resets it when some of it is free again. */
export function updateInvoicedStatus({ db, documents }: Server, changed: number[]) {
  for (const id of changed) {
    const { typeId, status, formerStatus } = documents.get(id)!
    const isEstimate = isOffer(typeId)
    if (status === Invoiced) {
      const statusBefore = isEstimate ? formerStatus : Done
      if (statusBefore != null && !isBilled(db, id)) documents.put(id, { status: statusBefore })
    } else if ((isEstimate ? isUsed(db, id, status) : isFinished(db, id, status)) && isBilled(db, id)) {
      documents.put(id, { status: Invoiced, ...isEstimate && { formerStatus: status } })
    }
  }
}
/** An estimate only becomes Invoiced if another document was made from it: a draft for the same work stays a draft. */
const isUsed = (db: Database, estimate: number, status: unknown) =>
  status !== Canceled && status !== Declined && status !== Deleted && madeFrom(db, estimate, sql`1`).length > 0
/** A job only becomes Invoiced if it is Done, and by an invoice that was made from the job itself. */
const isFinished = (db: Database, job: number, status: unknown) => status === Done && madeFrom(db, job, isInvoice).length > 0

/** Sets the client of an invoice that has none, if all of the billed work belongs to the same client. */
export function setPayer({ db, documents }: Server, invoice: number) {
  const clientId = payerOf(db, invoice)
  if (clientId && !documents.get(invoice)!.clientId) documents.put(invoice, { clientId })
}

const entriesOf = (lines: ShoppingItem[]) => lines.flatMap(({ entries }) => entries ?? [])
/** Makes the jobs and estimates available again that some lines billed. Must be called after lines were removed from an invoice. */
export function releaseWork(server: Server, document: number, lines: ShoppingItem[]) {
  const { db, documents } = server
  if (documents.get(document)!.typeId !== ProjectType.Invoice) return
  // If the user has replaced all lines of an estimate by a sum, this sum bills the whole estimate.
  for (const estimate of sourcesOf(db, document, sql`whole and ${isEstimate}`)) {
    if (!billedBy(db, document).includes(estimate)) addWork(db, document, null, entriesOf(documents.lines.of(estimate)))
  }
  const freed = documentsWith(db, entriesOf(lines))
  updateInvoicedStatus(server, freed)
  // Payments on these estimates may not count on this invoice any more.
  for (const id of freed) server.payments.settle(id)
  setPayer(server, document)
}

/** Updates the status of jobs and estimates when their invoice is deleted, canceled or reopened. */
export function billingUpdates(server: Server) {
  server.documents.onNewStatus.push(({ id, typeId, status }, former) => {
    const isOff = status === Deleted || status === Canceled
    if (typeId === ProjectType.Invoice && (isOff || isResumed(status, former))) updateInvoicedStatus(server, billedBy(server.db, id))
  })
}
