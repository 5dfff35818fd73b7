import { expect, test, vi } from 'vitest'
import { fairTurns } from './fairTurns'

test('whoever keeps the server busy pauses while others have all that they need', async () => {
  let clock = 0
  const watch = vi.spyOn(performance, 'now').mockImplementation(() => clock)
  const inTurn = fairTurns({ free: 40, cost: 30 })
  const served: string[] = []
  const ask = (who: string, takes: number) => inTurn(who, () => {
    clock += takes
    served.push(who)
  })
  await Promise.all([...Array.from({ length: 3 }, () => ask('flood', 30)), ...Array.from({ length: 20 }, () => ask('ann', 1))])
  watch.mockRestore()
  expect([served.slice(0, 3), served.at(-1)]).toEqual([['flood', 'ann', 'flood'], 'flood'])
})
