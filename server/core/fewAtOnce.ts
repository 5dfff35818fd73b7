/**
 * Lets so much work run at once, one piece for each who asks. Whoever wants more waits, and everybody else has a turn before their next
 * one: await twoAtOnce(ask.who, () => print(sheet))
 *
 * With a `rest` of 2, whoever had a long piece pauses twice as long.
 */
export function fewAtOnce(most: number, { rest = 0 } = {}) {
  let running = 0
  /** Those who have a piece running, or pause after it. */
  const busy = new Set<string>()
  /** By who asks, in the order of their turns. */
  const waiting = new Map<string, (() => void)[]>()

  function startNext() {
    const who = [...waiting.keys()].find((one) => !busy.has(one))
    if (who === undefined || running >= most) return
    begin(who)
    waiting.get(who)!.shift()!()
  }

  function begin(who: string) {
    running++
    busy.add(who)
  }

  function release(who: string) {
    busy.delete(who)
    const left = waiting.get(who)
    waiting.delete(who)
    if (left?.length) waiting.set(who, left)
    startNext()
  }

  return async <T>(who: string, work: () => T | Promise<T>) => {
    if (running < most && !busy.has(who)) begin(who)
    else await new Promise<void>((start) => { waiting.set(who, waiting.get(who) ?? []).get(who)!.push(start) })
    const start = performance.now()
    try {
      return await work()
    } finally {
      const pause = (performance.now() - start) * rest
      // Whoever has asked meanwhile is heard first.
      setImmediate(() => {
        running--
        if (pause < 20) return release(who)
        setTimeout(release, pause, who)
        startNext()
      })
    }
  }
}
