import { setTimeout as pause } from 'node:timers/promises'
import { fewAtOnce } from './fewAtOnce'

/** Milliseconds of work: on a loaded machine a request also takes the time in which others have the processor. */
function stopwatch() {
  const [start, used] = [performance.now(), process.cpuUsage()]
  return () => {
    const { user, system } = process.cpuUsage(used)
    // Other threads of the server may have worked meanwhile.
    return Math.min(performance.now() - start, (user + system) / 1000)
  }
}

/**
 * One thread answers all requests, so those who ask take turns. Whoever has kept it busy for a second pauses after each further long
 * request, ten times as long as that took and two seconds at most: everybody else needs the thread, too. Nobody pauses while nobody else
 * asks.
 */
export function fairTurns({ free = 1000, cost = 10, longest = 2000 } = {}) {
  const [oneEach, oneAtOnce] = [fewAtOnce(Infinity), fewAtOnce(1)]
  /** When those who had long requests are free of them again. */
  const debts = new Map<string, number>()
  /** Who asked last, and who before them. */
  let [newest, other] = [{ who: '', at: -Infinity }, { who: '', at: -Infinity }]

  function hear(who: string) {
    if (who !== newest.who) other = newest
    newest = { who, at: performance.now() }
  }
  const isAlone = (who: string) => performance.now() - (newest.who === who ? other : newest).at > free * cost

  /** How long somebody pauses after a request that kept the processor busy for so long. */
  function pauseAfter(who: string, busy: number) {
    const now = performance.now()
    if (busy < 20) return 0
    for (const [one, end] of debts) if (end < now) debts.delete(one)
    const most = now + free * cost
    const end = Math.min((debts.get(who) ?? now - busy) + busy * cost, most + longest)
    debts.set(who, end)
    return isAlone(who) ? 0 : end - most
  }

  return <T>(who: string, work: () => T) => new Promise<T>((answer, refuse) => {
    hear(who)
    oneEach(who, async () => {
      let rest = 0
      await oneAtOnce(who, () => {
        const isOver = stopwatch()
        try {
          return work()
        } finally {
          rest = pauseAfter(who, isOver())
        }
      }).then(answer, refuse)
      if (rest > 0) await pause(rest)
    })
  })
}
