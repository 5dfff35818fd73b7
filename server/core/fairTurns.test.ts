import { expect, test } from 'vitest'
import { fairTurns } from './fairTurns'

test('whoever keeps the server busy pauses while others have all that they need', async () => {
  const inTurn = fairTurns({ free: 40, cost: 20 })
  const served: string[] = []
  const ask = (who: string, takes: number) => inTurn(who, () => {
    const start = performance.now()
    while (performance.now() < start + takes);
    served.push(who)
  })
  await Promise.all([...Array.from({ length: 3 }, () => ask('flood', 30)), ...Array.from({ length: 20 }, () => ask('ann', 1))])
  expect([served.slice(0, 3), served.at(-1)]).toEqual([['flood', 'ann', 'flood'], 'flood'])
})
