import { expect, test } from 'vitest'
import { fewAtOnce } from './fewAtOnce'

test('however much one asks for, everybody else has a turn before their next piece, also after a failure', async () => {
  const twoAtOnce = fewAtOnce(2)
  const begun: string[] = []
  let [running, most] = [0, 0]
  const ask = (who: string) => twoAtOnce(who, async () => {
    begun.push(who)
    most = Math.max(most, ++running)
    await new Promise((done) => setTimeout(done, 5))
    running--
    if (begun.length === 2) throw new Error('refused')
  }).catch(() => {})
  const flood = Array.from({ length: 4 }, () => ask('flood'))
  await Promise.all([...flood, ask('ann'), ask('bob'), ask('carl')])
  expect(begun.slice(0, 2)).toEqual(['flood', 'ann'])
  expect(begun.indexOf('carl')).toBeLessThan(5)
  expect([begun.length, begun.slice(-2), most]).toEqual([7, ['flood', 'flood'], 2])
})

test('after a long piece somebody pauses, and leaves the place to others', async () => {
  const oneAtOnce = fewAtOnce(1, { rest: 2 })
  const begun: [string, number][] = []
  const ask = (who: string, takes: number) => oneAtOnce(who, async () => {
    begun.push([who, performance.now()])
    await new Promise((done) => setTimeout(done, takes))
  })
  await Promise.all([ask('flood', 50), ask('flood', 0), ask('ann', 0), ask('ann', 0)])
  expect(begun.map(([who]) => who)).toEqual(['flood', 'ann', 'ann', 'flood'])
  expect(begun[3][1] - begun[0][1]).toBeGreaterThan(140)
})
