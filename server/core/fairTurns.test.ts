import { expect, test } from 'vitest'
import { fairTurns } from './fairTurns'

test('whoever keeps the server busy at length gets a part of its time, others all that they need', async () => {
  const inTurn = fairTurns({ free: 60, cost: 4 })
  const ask = (who: string, takes: number) => inTurn(who, () => {
    const start = performance.now()
    while (performance.now() < start + takes);
    return performance.now()
  })
  const flood = Promise.all(Array.from({ length: 6 }, () => ask('flood', 30)))
  const small = Promise.all(Array.from({ length: 20 }, () => ask('ann', 1)))
  const [, , , , fifth, last] = await flood
  expect(Math.max(...await small)).toBeLessThan(last)
  expect(last - fifth).toBeGreaterThan(100)
})
