import { setTimeout as pause } from 'node:timers/promises'
import { fewAtOnce } from './fewAtOnce'

/**
 * One thread answers all requests, so those who ask take turns. Whoever has kept it busy for a second pauses after each further long
 * request, ten times as long as that took and two seconds at most: everybody else needs the thread, too, and so do the pages.
 */
export function fairTurns({ free = 1000, cost = 10, longest = 2000 } = {}) {
  const [oneEach, oneAtOnce] = [fewAtOnce(Infinity), fewAtOnce(1)]
  /** When those who had long requests are free of them again. */
  const debts = new Map<string, number>()

  /** How long somebody pauses after a request that began then. */
  function pauseAfter(who: string, start: number) {
    const now = performance.now()
    if (now - start < 20) return 0
    for (const [one, end] of debts) if (end < now) debts.delete(one)
    const most = now + free * cost
    const end = Math.min((debts.get(who) ?? start) + (now - start) * cost, most + longest)
    debts.set(who, end)
    return end - most
  }

  return <T>(who: string, work: () => T) => new Promise<T>((answer, refuse) => {
    oneEach(who, async () => {
      let rest = 0
      await oneAtOnce(who, () => {
        const start = performance.now()
        try {
          return work()
        } finally {
          rest = pauseAfter(who, start)
        }
      }).then(answer, refuse)
      if (rest > 0) await pause(rest)
    })
  })
}
