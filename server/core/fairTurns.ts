import { setTimeout as pause } from 'node:timers/promises'
import { fewAtOnce } from './fewAtOnce'

/**
 * One thread answers all requests, so those who ask take turns. Whoever has kept it busy for a second with large ones gets a tenth of its
 * time from then on: everybody else needs it, too, and so do the pages.
 */
export function fairTurns({ free = 1000, cost = 10 } = {}) {
  const [oneEach, oneAtOnce] = [fewAtOnce(Infinity), fewAtOnce(1)]
  /** Until when those who had long requests have used up their part. */
  const used = new Map<string, number>()

  function count(who: string, start: number) {
    const now = performance.now()
    if (now - start < 20) return 0
    for (const [one, until] of used) if (until < now) used.delete(one)
    const until = (used.get(who) ?? start) + (now - start) * cost
    used.set(who, until)
    return until - now - free * cost
  }

  return <T>(who: string, work: () => T) => new Promise<T>((answer, refuse) => {
    oneEach(who, async () => {
      let rest = 0
      await oneAtOnce(who, () => {
        const start = performance.now()
        try {
          return work()
        } finally {
          rest = count(who, start)
        }
      }).then(answer, refuse)
      if (rest > 0) await pause(rest)
    })
  })
}
