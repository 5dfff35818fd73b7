import type { Tax } from '../../model/documents/tax'
import { sql } from '../core/database'
import type { Server } from '../core/server'

/** Adds the routes for expenses. With `enableTaxes`, a new one gets the taxes of the business. */
export function expenses(server: Server) {
  const { route, db, money: { expenses } } = server

  route('POST expense', 'expenses', (ctx) => {
    const sent = ctx.body as { tax?: unknown }
    const { tax } = db.get<{ tax: string | null }>(sql`select tax from workspace where id = ${ctx.caller.workspace}`)!
    const details = (JSON.parse(tax ?? '{}') as Tax).details?.filter(({ enable }) => enable)
    return expenses.create(ctx, { ...sent, ...ctx.query.enableTaxes === 'true' && !sent.tax && details?.length && { tax: { details } } })
  })
  expenses.routes(['GET', 'PUT', 'DELETE'])

  db.run(sql`create index if not exists expense_project on expense (projectId) where projectId is not null`)
}
