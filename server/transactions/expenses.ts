import type { Tax } from '../../model/documents/tax'
import { sql } from '../core/database'
import type { House } from '../core/house'

/** Adds the routes for expenses. With `enableTaxes`, a new one gets the taxes of the business. */
export function expenses(house: House) {
  const { route, db, money: { expenses } } = house

  route('POST expense', 'expenses', (ask) => {
    const sent = ask.body as { tax?: unknown }
    const { tax } = db.get<{ tax: string | null }>(sql`select tax from workspace where id = ${ask.caller.workspace}`)!
    const details = (JSON.parse(tax ?? '{}') as Tax).details?.filter(({ enable }) => enable)
    return expenses.create(ask, { ...sent, ...ask.query.enableTaxes === 'true' && !sent.tax && details?.length && { tax: { details } } })
  })
  expenses.routes(['GET', 'PUT', 'DELETE'])

  db.run(sql`create index if not exists expense_project on expense (projectId) where projectId is not null`)
}
