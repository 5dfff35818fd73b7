// How long lists take on the server, and how long others wait meanwhile.
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { startProduct } from './product.js'

/** A folder with workspaces of so many clients and items each: a hundred come by the API, all others are copies of them. */
async function fillFolder(sizes) {
  const data = mkdtempSync(join(tmpdir(), 'bildora-'))
  const { module: { createServer } } = await runnerImport('./server/core/createServer.ts')
  const { module: { sql, identifier } } = await runnerImport('./server/core/database.ts')
  const { module: { ClientStatus } } = await runnerImport('./model/client.ts')
  let db
  const { app, close } = await createServer({ data, rooms: [(house) => { db = house.db }] })
  const guests = []
  for (const size of sizes) {
    const headers = { 'guest-auth': JSON.parse((await app.inject('/vostrand/api/guest')).body) }
    for (let i = 0; i < 100; i++) {
      const payload = {
        name: `Client ${i}`, email: `client${i}@example.com`, tel1: `613 555-0${100 + i}`, addressLine1: `${i} Main Street`, city: 'Ottawa',
        status: i % 20 ? ClientStatus.InvoicePaid : ClientStatus.Lead,
      }
      await app.inject({ method: 'POST', url: '/vostrand/api/client', headers, payload })
      const item = { label: `Board ${i}`, description: 'Planed on four sides', customItemPrice: i, accessRight: 1 }
      await app.inject({ method: 'POST', url: '/vostrand/api/customItem', headers, payload: item })
    }
    // 7919 is a prime: the copies come in no order.
    for (const [table, name] of [['client', 'name'], ['item', 'label']]) {
      db.run(sql`
        insert into ${identifier(table)} (workspace, user, found, data)
        select workspace, user, value * 7919 % 100003 || found,
          json_set(data, ${`$.${name}`}, value * 7919 % 100003 || ' ' || (data ->> ${name}))
        from ${identifier(table)}, json_each(${Array.from({ length: size / 100 - 1 }, (_, i) => i + 1)})
        where workspace = (select max(workspace) from ${identifier(table)})`)
    }
    guests.push(headers)
  }
  await close()
  return { data, guests }
}

/** How long a workspace waits for its clients, and how long another one does while four people search there. */
export async function timeLists() {
  const sizes = [10_000, 100_000]
  const { data, guests } = await fillFolder([100, ...sizes])
  const { url, stop } = await startProduct(data)
  const time = async (headers, path = 'clients', body = undefined) => {
    const request = body && { method: 'POST', headers: { ...headers, 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
    const start = performance.now()
    const answer = await fetch(`${url}/vostrand/api/${path}`, request ?? { headers })
    await answer.text()
    if (!answer.ok) throw new Error(`The list answers ${answer.status}`)
    return performance.now() - start
  }
  const middle = async (measure) => {
    const times = []
    for (let round = 0; round < 15; round++) times.push(await measure(round))
    return Math.round(times.sort((a, b) => a - b)[7] * 10) / 10
  }
  const [neighbour, ...large] = guests
  const table = {}
  try {
    // The first requests of a fresh server are slower than all others.
    for (let round = 0; round < 50; round++) await time(neighbour)
    for (const [i, headers] of large.entries()) {
      table[`${sizes[i].toLocaleString('en')} clients`] = {
        'ms for the first page': await middle(() => time(headers)),
        'ms for a search': await middle((round) => time(headers, `clients?filter=client${round}@`)),
        'ms for a search of as many items': await middle((round) => time(headers, 'product', { search: `board ${round}` })),
        'ms for another workspace': await middle(() => time(neighbour)),
        'the same during four searches': await middle(async () => {
          const searches = ['a', 'e', 'ottawa', '5550'].map((filter) => time(headers, `clients?filter=${filter}`))
          const waited = await time(neighbour)
          await Promise.all(searches)
          return waited
        }),
      }
    }
  } finally {
    stop()
  }
  return table
}
