import type { Tax } from '../../model/documents/tax'
import { sql } from '../core/database'
import type { House } from '../core/house'

/** What a business spends, with its receipts. */
export function expenses(house: House) {
  const { route, db, uploads, money: { expenses } } = house

  uploads.heldBy('expense', {
    find: expenses.own,
    // With its receipt an expense is no draft any more.
    added: (ask, record) => { expenses.put(record, {}, ask) },
    client: sql`select clientId from expense where id = upload.record`,
    link(ask, record) {
      const [expense] = expenses.list(ask, { where: sql`id = ${record}` }).items
      return expense && { type: 'expense', id: expense.id, name: expense.name }
    },
  })

  route('POST expense', 'expenses', (ask) => {
    const sent = ask.body as { tax?: unknown }
    const { tax } = db.get<{ tax: string | null }>(sql`select tax from workspace where id = ${ask.caller.workspace}`)!
    const details = (JSON.parse(tax ?? '{}') as Tax).details?.filter(({ enable }) => enable)
    return expenses.create(ask, { ...sent, ...ask.query.enableTaxes === 'true' && !sent.tax && details?.length && { tax: { details } } })
  })
  route('GET expense/:id', 'expenses', (ask) => {
    const expense = expenses.read(ask, ask.params.id)
    return { ...expense, images: uploads.images('expense', expense.id) }
  })
  expenses.routes(['PUT', 'DELETE'])

  db.run(sql`create index if not exists expense_project on expense (projectId) where projectId is not null`)
}
