import { expect, test } from 'vitest'
import { concurrencyLimit } from './concurrencyLimit'

test('users take turns, however many tasks one of them has, also after a failed task', async () => {
  const twoAtOnce = concurrencyLimit(2)
  const begun: string[] = []
  let [running, most] = [0, 0]
  const run = (who: string) => twoAtOnce(who, async () => {
    begun.push(who)
    most = Math.max(most, ++running)
    await new Promise((done) => setTimeout(done, 5))
    running--
    if (begun.length === 2) throw new Error('refused')
  }).catch(() => {})
  const flood = Array.from({ length: 4 }, () => run('flood'))
  await Promise.all([...flood, run('ann'), run('bob'), run('carl')])
  expect(begun.slice(0, 2)).toEqual(['flood', 'ann'])
  expect(begun.indexOf('carl')).toBeLessThan(5)
  expect([begun.length, begun.slice(-2), most]).toEqual([7, ['flood', 'flood'], 2])
})
