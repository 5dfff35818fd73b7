import { beforeTaxesOf, expenseRecord, transactionAccountRecord } from '../../model/transactions'
import { picturesOf } from '../attachments/picturesOf'
import { sql } from '../core/database'
import type { Server, ServerCore } from '../core/server'
import { HttpError } from '../core/httpError'
import { resource } from '../core/resource'
import { invoicesOver } from '../documents/work'

/** Stores the expenses and the money accounts of all businesses. */
export function moneyStore(core: ServerCore & Pick<Server, 'uploads'>) {
  const { db } = core
  const accounts = resource(core, 'transactionaccounts', {
    record: transactionAccountRecord, right: 'accounts', columns: ['disabled'], search: ['name'],
    // An account with transactions can't be deleted, because reports would show them without an account.
    remove({ old: { id } }) {
      const isNamed = db.get(sql`select 1 from expense where accountId = ${id} union all select 1 from payment where account = ${id} limit 1`)
      if (isNamed) throw new HttpError(400, 'accountInUse')
    },
  })
  const expenses = resource(core, 'expense', {
    record: expenseRecord, right: 'expenses', search: ['name', 'description'], periods: 'date',
    columns: ['date', 'value', 'validated', 'paymentType', 'accountId', 'expenseCategoryId', 'projectId', 'clientId'],
    computed: ['invoiceId', 'createdOn', 'status', 'statusModifiedOn'],
    refers: { projectId: 'project', clientId: 'client', accountId: 'transactionaccounts' }, drafts: {}, pictures: picturesOf(core, 'expense'),
    save: ({ old, next }) => ({
      createdOn: old?.createdOn ?? new Date().toISOString(), date: next.date ?? new Date().toISOString(), paymentType: next.paymentType ?? 'cash',
      // An expense from a bank has only the amount paid.
      ...next.value != null && { beforeTaxes: beforeTaxesOf(next) },
    }),
    answers(entries, { caller }) {
      const invoices = invoicesOver(db, caller!, 'expense', entries.map(({ id }) => id))
      return entries.map(({ id }) => ({ ...invoices.get(id) }))
    },
  })
  return { accounts, expenses }
}

declare module '../core/server' {
  interface Server { money: ReturnType<typeof moneyStore> }
}
