import { categoryRecord } from '../../model/transactions'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { resource } from '../core/resource'

/** Adds the routes for money accounts and for the categories of expenses and incomes. */
export function accounts(server: Server) {
  const { route, db, money: { accounts } } = server
  route('GET transactionaccounts', 'accounts', (ctx) =>
    ({ items: accounts.list(ctx, { where: ctx.query.enabledOnly === 'true' ? sql`disabled is not 1` : sql`1`, order: sql`found` }).items }))
  route('GET transactionaccounts/:id', 'accounts', (ctx) => accounts.read(ctx, ctx.params.id))
  accounts.routes(['POST', 'PUT', 'DELETE'])

  const categories = resource(server, 'expensecategories', {
    record: categoryRecord, right: 'expenses', search: ['name'],
    remove({ old: { id } }) {
      db.run(sql`update expense set data = json_remove(data, '$.expenseCategoryId') where expenseCategoryId = ${id}`)
      db.run(sql`update payment set category = null where category = ${id}`)
    },
  })
  route('GET expensecategories', 'user', (ctx) => ({
    // For all members: incomes have categories, too, and some members may only see incomes.
    all: categories.find(sql`workspace = ${ctx.caller.workspace} order by found`).map(({ id, name }) => ({ id, name })),
  }))
  categories.routes(['POST', 'PUT', 'DELETE'])
}
