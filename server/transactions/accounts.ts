import { categoryRecord } from '../../model/transactions'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { resource } from '../core/resource'

/** Adds the routes for money accounts and for the categories of expenses and incomes. */
export function accounts(house: House) {
  const { route, db, money: { accounts } } = house
  route('GET transactionaccounts', 'accounts', (ask) =>
    ({ items: accounts.list(ask, { where: ask.query.enabledOnly === 'true' ? sql`disabled is not 1` : sql`1`, order: sql`found` }).items }))
  route('GET transactionaccounts/:id', 'accounts', (ask) => accounts.read(ask, ask.params.id))
  accounts.routes(['POST', 'PUT', 'DELETE'])

  const categories = resource(house, 'expensecategories', {
    record: categoryRecord, right: 'expenses', search: ['name'],
    remove({ old: { id } }) {
      db.run(sql`update expense set data = json_remove(data, '$.expenseCategoryId') where expenseCategoryId = ${id}`)
      db.run(sql`update payment set category = null where category = ${id}`)
    },
  })
  route('GET expensecategories', 'user', (ask) => ({
    // For all members: incomes have categories, too, and some members may only see incomes.
    all: categories.find(sql`workspace = ${ask.caller.workspace} order by found`).map(({ id, name }) => ({ id, name })),
  }))
  categories.routes(['POST', 'PUT', 'DELETE'])
}
