import { setTimeout as pause } from 'node:timers/promises'
import { concurrencyLimit } from './concurrencyLimit'

/** Starts to measure how many milliseconds a request works. On a loaded machine, elapsed time also contains the work of other programs. */
function stopwatch() {
  const [start, used] = [performance.now(), process.cpuUsage()]
  return () => {
    const { user, system } = process.cpuUsage(used)
    // The processor time includes other threads of the server, so it can be longer than the elapsed time.
    return Math.min(performance.now() - start, (user + system) / 1000)
  }
}

/**
 * Lets users take turns, since one thread answers all requests. A user who has kept it busy for a second pauses after each further long
 * request: ten times as long as that request took, two seconds at most. Nobody pauses while no other user sends requests.
 */
export function fairTurns({ free = 1000, cost = 10, longest = 2000 } = {}) {
  const [oneEach, oneAtOnce] = [concurrencyLimit(Infinity), concurrencyLimit(1)]
  /** By user: the time until which their long requests count. */
  const debts = new Map<string, number>()
  /** The latest request, and the latest one of another user. */
  let [newest, other] = [{ who: '', at: -Infinity }, { who: '', at: -Infinity }]

  function noteRequest(who: string) {
    if (who !== newest.who) other = newest
    newest = { who, at: performance.now() }
  }
  const isAlone = (who: string) => performance.now() - (newest.who === who ? other : newest).at > free * cost

  /** Returns how long a user pauses after a request that took `busy` milliseconds of work. */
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
    noteRequest(who)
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
