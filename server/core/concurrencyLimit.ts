/**
 * Runs at most `max` tasks at once, and only one of each user. Other tasks wait, and users take turns:
 *   const twoAtOnce = concurrencyLimit(2)
 *   await twoAtOnce(ctx.who, () => print(sheet))
 */
export function concurrencyLimit(max: number) {
  const running = new Set<string>()
  /** Waiting tasks by user, in the order of their turns. */
  const waiting = new Map<string, (() => void)[]>()

  function startNext() {
    const who = [...waiting.keys()].find((one) => !running.has(one))
    if (who === undefined || running.size >= max) return
    running.add(who)
    waiting.get(who)!.shift()!()
  }

  function end(who: string) {
    running.delete(who)
    const left = waiting.get(who)
    waiting.delete(who)
    if (left?.length) waiting.set(who, left)
    startNext()
  }

  return async <T>(who: string, work: () => T | Promise<T>) => {
    if (running.size < max && !running.has(who)) running.add(who)
    else await new Promise<void>((start) => { waiting.set(who, waiting.get(who) ?? []).get(who)!.push(start) })
    try {
      return await work()
    } finally {
      // Requests that have arrived meanwhile join the queue first.
      setImmediate(end, who)
    }
  }
}
