/** Lets so much work run at once; the rest waits in the order in which it came. */
export function fewAtOnce(most: number) {
  let running = 0
  const waiting: (() => void)[] = []
  return async <T>(work: () => Promise<T>) => {
    if (running < most) running++
    else await new Promise<void>((start) => { waiting.push(start) })
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else running--
    }
  }
}
