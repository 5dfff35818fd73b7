import { expect, test } from 'vitest'
import { changesSince } from './changesSince'
import { createOnce, recordOnce } from './createOnce'

test('a retry has the same request key; other content, or the same content after success, has a new one', async () => {
  const once = createOnce()
  const keys: string[] = []
  const send = (text: string, isLost = false) => once(async (key) => {
    keys.push(key)
    if (isLost) throw new Error()
  }, text).catch(() => {})
  for (const [text, isLost] of [['Hi', true], ['Hi', true], ['Hello', true], ['Hello', false], ['Hello', false]] as const) await send(text, isLost)
  expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 2, 2, 4])
})

test('a record edited after a lost response is created once, and then updated', async () => {
  const stored = new Map<string, { id?: number, name: string }>()
  let isLost = true
  const store = recordOnce<{ id?: number, name: string }>(async (record, key) => {
    if (!stored.has(key)) stored.set(key, { ...record, id: 7 })
    if (isLost) throw new Error()
    return stored.get(key)!
  }, async (record, { id }) => ({ ...record, name: `${record.name} over ${id}` }))
  await store({ name: 'Roof' }).catch(() => {})
  isLost = false
  expect([await store({ name: 'Roof and gutter' }), stored.size]).toEqual([{ id: 7, name: 'Roof and gutter over 7' }, 1])
})

test('a change that is taken back between two attempts is sent again', () => {
  const changes = changesSince({ invoices: 2, clients: 0 })
  expect([changes({ invoices: 1, clients: 0 }), changes({ invoices: 2, clients: 0 })]).toEqual([{ invoices: 1 }, { invoices: 2 }])
})
