import { ProjectStatus } from '../../model/documents/projectStatus'
import { isOffer, ProjectType } from '../../model/documents/projectType'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { madeFrom } from './madeFrom'
import { isInvoice } from './work'
import { documentsWith, isBilled, payerOf } from './billedWork'

const { Canceled, Declined, Deleted, Done, Invoiced } = ProjectStatus

/**
 * Sets the status of jobs and estimates to Invoiced when all of their work is billed, and resets it when some of the work is free again. A
 * job only becomes Invoiced by an invoice that was made from the job itself, and an estimate only if another document was made from it: a
 * draft for the same work stays a draft.
 */
export function followBilling({ db, documents }: Server, changed: number[]) {
  for (const id of changed) {
    const { typeId, status, formerStatus } = documents.get(id)!
    const isEstimate = isOffer(typeId)
    if (status === Invoiced) {
      const free = isEstimate ? formerStatus : Done
      if (free != null && !isBilled(db, id)) documents.put(id, { status: free })
    } else if (isEstimate ? !isClosed(status) && madeFrom(db, id, sql`1`).length : status === Done && madeFrom(db, id, isInvoice).length) {
      if (isBilled(db, id)) documents.put(id, { status: Invoiced, ...isEstimate && { formerStatus: status } })
    }
  }
}
const isClosed = (status: unknown) => status === Canceled || status === Declined || status === Deleted

/** Sets the client of an invoice that has none, if all of the billed work belongs to the same client. */
export function giveToPayer({ db, documents }: Server, invoice: number) {
  const clientId = payerOf(db, invoice)
  if (clientId && !documents.get(invoice)!.clientId) documents.put(invoice, { clientId })
}

/** Makes the jobs and estimates available again that some lines billed. Must be called after lines were removed from an invoice. */
export function freeWithLines(server: Server, document: number, lines: ShoppingItem[]) {
  if (server.documents.get(document)!.typeId !== ProjectType.Invoice) return
  const freed = documentsWith(server.db, lines.flatMap(({ entries }) => entries ?? []))
  followBilling(server, freed)
  // Payments on these estimates may not count on this invoice any more.
  for (const id of freed) server.payments.settle(id)
  giveToPayer(server, document)
}
