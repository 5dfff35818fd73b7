import { expenseRecord, expenseTaxes, transactionAccountRecord, type Expense } from '../../model/transactions'
import { picturesOf } from '../attachments/picturesOf'
import { sql } from '../core/database'
import type { Frame } from '../core/frame'
import type { House } from '../core/house'
import { Refusal } from '../core/refusal'
import { resource } from '../core/resource'
import { invoicesOver } from '../documents/work'

/** Recalculates the amount before taxes, and the taxes, if they don't add up to the amount paid, as for an expense from a bank. */
function split({ tax, value, beforeTaxes }: Pick<Expense, 'tax' | 'value' | 'beforeTaxes'>) {
  const { calc, calcReverse } = expenseTaxes(tax)
  return value == null || calc(beforeTaxes ?? 0) === value ? {} : { beforeTaxes: calcReverse(value) }
}

/** Stores the expenses and the money accounts of all businesses. */
export function moneyStore(frame: Frame & Pick<House, 'uploads'>) {
  const { db } = frame
  const accounts = resource(frame, 'transactionaccounts', {
    record: transactionAccountRecord, right: 'accounts', columns: ['disabled'], search: ['name'],
    // An account with transactions can't be deleted, because reports would show them without an account.
    remove({ old: { id } }) {
      const isNamed = db.get(sql`select 1 from expense where accountId = ${id} union all select 1 from payment where account = ${id} limit 1`)
      if (isNamed) throw new Refusal(400, 'accountInUse')
    },
  })
  const expenses = resource(frame, 'expense', {
    record: expenseRecord, right: 'expenses', search: ['name', 'description'], periods: 'date',
    columns: ['date', 'value', 'validated', 'paymentType', 'accountId', 'expenseCategoryId', 'projectId', 'clientId'],
    computed: ['invoiceId', 'createdOn', 'status', 'statusModifiedOn'],
    refers: { projectId: 'project', clientId: 'client', accountId: 'transactionaccounts' }, drafts: {}, pictures: picturesOf(frame, 'expense'),
    save: ({ old, next }) => ({
      createdOn: old?.createdOn ?? new Date().toISOString(), date: next.date ?? new Date().toISOString(), paymentType: next.paymentType ?? 'cash',
      ...split(next),
    }),
    answers(entries, { caller }) {
      const invoices = invoicesOver(db, caller!, 'expense', entries.map(({ id }) => id))
      return entries.map(({ id }) => ({ ...invoices.get(id) }))
    },
  })
  return { accounts, expenses }
}

declare module '../core/house' {
  interface House { money: ReturnType<typeof moneyStore> }
}
