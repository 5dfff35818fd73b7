import { toCents } from '../../model/cents'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { sql, type Database } from '../core/database'
import { estimatesOf, invoicesFor } from '../documents/billedWork'
import { idsOf, isEstimate } from '../documents/madeFrom'

const { Canceled, Deleted, Refunded } = ProjectStatus

/** The total of an estimate or invoice and the payments on the document itself, in cents, without fees and tips. */
interface Own {
  id: number
  typeId: ProjectType
  status: ProjectStatus
  clientId: number | null
  isRegiven: 0 | 1
  total: number
  paid: number
  payments: number
  hasRefund: 0 | 1
}
/** `elsewhere`: payments on related documents that also count on this one. */
export type Account = Own & { elsewhere: number }

/** Reads the totals and payments of documents, by their ids. */
const accountsOf = (db: Database, ids: number[]) => new Map(db.all<Own>(sql`
  select project.id, typeId, status, clientId, ifnull(project.data ->> 'isRegiven', 0) as isRegiven,
    ifnull(estimatedCostWithTax, 0) as total, ifnull(sum(charged - fee - tip), 0) as paid,
    count(charged) as payments, ifnull(min(charged) < 0, 0) as hasRefund
  from project left join total on total.project = project.id left join payment on payment.project = project.id and approved
  where project.id in (select value from json_each(${ids})) group by project.id`)
  .map((account) => [account.id, { ...account, total: toCents(account.total) }]))

/**
 * Tells whether an invoice takes a share of the payments on its estimate. Canceled, deleted and fully refunded invoices don't, nor do
 * invoices that were given to another client later. An invoice made out to another client from the start does.
 */
const takesShare = ({ status, paid, clientId, isRegiven }: Own, estimate: Own) =>
  status !== Canceled && status !== Deleted && (status !== Refunded || paid > 0)
  && !(isRegiven && clientId && estimate.clientId && clientId !== estimate.clientId)

/**
 * Returns those of some documents that are estimates, with their invoices. If an invoice bills other estimates too, these are added with
 * their own invoices, and so on.
 */
function billsAround(db: Database, documents: number[]) {
  const bills = new Map<number, number[]>()
  const found = new Set(idsOf(db, sql`select id from project where id in (select value from json_each(${documents})) and ${isEstimate}`))
  for (const estimate of found) {
    // Payments on deleted and canceled invoices still count.
    const invoices = invoicesFor(db, estimate, sql`typeId = ${ProjectType.Invoice} and replacedBy is null`)
    bills.set(estimate, invoices)
    for (const other of estimatesOf(db, ...invoices)) found.add(other)
  }
  return bills
}

/**
 * Distributes the payments on estimates to their invoices. The oldest invoice takes what it asks for, then the next one, and the last one
 * takes the rest: of a deposit of 500, an invoice for 300 takes 300 and the next one 200.
 */
function sharesOf(bills: Map<number, number[]>, accounts: Map<number, Own>) {
  const open = new Map([...accounts.values()].map(({ id, total, paid }) => [id, total - paid]))
  return [...bills].sort(([a], [b]) => a - b).flatMap(([estimate, invoices]) => {
    const takers = invoices.filter((invoice) => takesShare(accounts.get(invoice)!, accounts.get(estimate)!))
    let left = accounts.get(estimate)!.paid
    return takers.map((invoice) => {
      const asked = open.get(invoice)!
      const taken = invoice === takers.at(-1) ? left : Math.min(left, Math.max(asked, 0))
      open.set(invoice, asked - taken)
      left -= taken
      return { estimate, invoice, taken }
    })
  })
}

/** Returns all estimates and invoices that are connected with some documents, and the share that each invoice takes of each estimate. */
export function shareOut(db: Database, documents: number[], others: number[] = []) {
  const bills = billsAround(db, documents)
  const accounts = accountsOf(db, [...bills.keys(), ...[...bills.values()].flat(), ...others])
  return { accounts, bills, shares: sharesOf(bills, accounts) }
}

const sumOf = (amounts: number[]) => amounts.reduce((sum, amount) => sum + amount, 0)

/**
 * Returns an estimate or invoice and all documents that share payments with it. `elsewhere` is for an invoice its share of the payments on
 * its estimates, and for an estimate what was paid on its invoices, up to its own total: its old link doesn't ask for that again.
 */
export function accountsAround(db: Database, { id, typeId }: { id: number, typeId?: ProjectType | null }): Account[] {
  const { accounts, bills, shares } = shareOut(db, typeId === ProjectType.Invoice ? estimatesOf(db, id) : [id], [id])
  return [...accounts.values()].map((account) => {
    const { id, total, paid } = account
    const later = sumOf((bills.get(id) ?? []).map((invoice) => accounts.get(invoice)!.paid))
    const elsewhere = account.typeId === ProjectType.Invoice
      ? sumOf(shares.filter(({ invoice }) => invoice === id).map(({ taken }) => taken))
      : Math.max(Math.min(later, total - paid), 0)
    return { ...account, elsewhere }
  })
}
