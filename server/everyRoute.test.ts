import { expect, test, vi } from 'vitest'
import { AccessRight } from '../model/accessRights'
import type { UserProfile } from '../model/user'
import { identifier, sql } from './core/database'
import { startRights } from './core/rights'
import { testServer } from './testServer'

const { UserOnly, MyTeam, Hidden, ViewAll, ReadOnly } = AccessRight

/** Routes that are left out: the first starts a browser for each document, the second deletes the account that calls it. */
const left = /\/(pdf|deletealluserdata)/
/** Reads methods and paths from the tree of routes that fastify prints. */
function addressesOf(tree: string) {
  const above: string[] = []
  return tree.split('\n').flatMap((line) => {
    const [, indent, part, methods] = /^([│├└─ ]*)(\/?\S*) \((.+)\)$/.exec(line) ?? []
    if (!methods) return []
    const depth = indent.length / 4
    above[depth] = (depth > 1 ? above[depth - 1] : '') + part.replace(/\|.*/, '')
    return methods.split(', ').filter((method) => method !== 'HEAD').map((method) => `${method} ${above[depth]}`)
  }).filter((address) => !left.test(address))
}

test('no route returns or changes more than the right of the caller allows, whatever id is sent', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const { app, api, db, person, employ, guest } = await testServer()
  const ann = await person('ann@example.com')
  await ann.api('PUT showroomsettings', { name: 'Roy & Sons' })
  const startDate = '2026-03-02T08:00:00.000Z'
  const name = 'Secret'
  const made = async (kind: string, body: object) => {
    const { status, data } = await ann.api(`POST ${kind}`, { name, title: name, description: name, comment: name, ...body })
    expect(status, kind).toBe(200)
    return data.id
  }
  const clientId = await made('client', {})
  for (const typeId of [0, 1, 2, 3, 4]) await made('project', { typeId, clientId, items: [{ customName: name, customQuantity: 1, customPrice: 5 }] })
  await made('customItem', { label: name, accessRight: 1 })
  await made('agenda', { startDate, clientId })
  await made('worklog', { startDate, durationSec: 60, clientId })
  await made('expense', { value: 5, date: startDate, validated: true })
  await made('income', { amount: 5, validated: true })
  await made('mileage', { distance: 5 })
  await made('transactionaccounts', {})

  const workspace = 1
  const tables = db.all<{ name: string }>(sql`select item.name from sqlite_master as item
    where item.type = 'table' and 2 = (select count(*) from pragma_table_info(item.name) where name in ('workspace', 'user'))`)
  const records = () => JSON.stringify(tables.filter((table) => table.name !== 'user')
    .map((table) => db.all(sql`select * from "${identifier(table.name)}" where workspace = ${workspace} and user = ${ann.info.userId}`))
    .concat([db.all(sql`select * from shoppingitem where project <= 5`), db.all(sql`select business, tax from workspace where id = ${workspace}`)]))
  const addresses = addressesOf(app.printRoutes({ commonPrefix: false }))
  expect(addresses.length).toBeGreaterThan(200)

  async function tryAll(who: string, send: typeof api, { reads = false } = {}) {
    const before = records()
    for (const address of addresses) {
      const isRead = address.startsWith('GET')
      if (isRead && reads) continue
      for (const id of address.includes(':') ? [1, 2, 3, 4, 5] : [1]) {
        const asked = address.replace(/:\w+/g, String(id))
        const body = isRead ? undefined : { id, name: 'Taken', title: 'Taken', clientId, projectId: id, startDate, userId: 1 }
        const { data } = await send(`${asked}?projectId=${id}&clientId=${clientId}&id=${id}&businessId=${workspace}&userId=1`, body)
        if (isRead) expect(JSON.stringify(data), `${who}: ${asked}`).not.toContain(name)
        else if (records() !== before) expect.fail(`${who} changed by ${asked}: ${records().length} ${before.length}`)
      }
      // A search must not find more than the list shows.
      if (isRead && !address.includes(':')) expect(JSON.stringify((await send(`${address}?filter=secret`)).data), `${who}: ${address}`).not.toContain(name)
    }
  }

  const [bob, former] = [await person('bob@example.com'), await person('former@example.com')]
  await bob.api('PUT showroomsettings', { name: 'Next door' })
  employ(former, ann)
  db.run(sql`update colleague set suspended = 1 where user = ${former.info.userId}`)
  await tryAll('a visitor', api)
  await tryAll('a guest', (await guest()).api)
  await tryAll('another owner', bob.api)
  await tryAll('a suspended member', (address, body) => former.api(address, body, { business: String(workspace) }))

  const kim = await person('kim@example.com')
  // For money accounts, the right "UserOnly" shows all of them.
  const all = (right: AccessRight) => ({
    ...Object.fromEntries(Object.keys(startRights(0)).map((section) => [section, right])), accounts: right === UserOnly ? Hidden : right,
  }) as UserProfile
  const allowed: [AccessRight, object][] = [[UserOnly, {}], [Hidden, {}], [ReadOnly, { reads: true }], [ViewAll, { reads: true }]]
  for (const [right, open] of allowed) {
    employ(kim, ann, all(right))
    await tryAll(`a member with ${AccessRight[right]}`, kim.api, open)
  }
  employ(kim, ann, all(MyTeam))
  expect((await kim.api('GET client/1')).data.name).toBe(name)
  expect((await kim.api('PUT client/1', { name: 'By a colleague' })).status).toBe(200)
})
