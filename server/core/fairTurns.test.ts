import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { fairTurns } from './fairTurns'

vi.mock('node:timers/promises', { spy: true })
afterEach(() => { vi.restoreAllMocks() })

/** Runs requests that take the given milliseconds, `share` of it as processor time. Returns the users in the order of their turns. */
async function serve(asks: [who: string, takes: number][], share = 1) {
  let clock = 0
  vi.spyOn(performance, 'now').mockImplementation(() => clock)
  vi.spyOn(process, 'cpuUsage').mockImplementation((before) => ({ user: clock * share * 1000 - (before?.user ?? 0), system: 0 }))
  const inTurn = fairTurns({ free: 40, cost: 30 })
  const served: string[] = []
  await Promise.all(asks.map(([who, takes]) => inTurn(who, () => {
    clock += takes
    served.push(who)
  })))
  return served
}
const flood = Array.from({ length: 3 }, (): [string, number] => ['flood', 30])

test('a user who keeps the server busy pauses while others send requests', async () => {
  const served = await serve([...flood, ...Array.from({ length: 20 }, (): [string, number] => ['ann', 1])])
  expect([served.slice(0, 3), served.at(-1)]).toEqual([['flood', 'ann', 'flood'], 'flood'])
})

test.each([
  ['whose requests wait for a processor that others use', [...flood, ['ann', 1]] as [string, number][], 0.1],
  ['who is alone on the server', flood, 1],
])('no pause for a user %s', async (_, asks, share) => {
  vi.mocked(pause).mockClear()
  expect(await serve(asks, share)).toHaveLength(asks.length)
  expect(pause).not.toHaveBeenCalled()
})
