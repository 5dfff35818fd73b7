/**
 * Runs tasks on the same thing one after the other, including the function that writes at the end of the request:
 *   route('POST payment/:id', 'anyone', (ctx) => oneByOne(id, async () => { ...; return () => write() }))
 */
export function keyedLock() {
  const running = new Map<unknown, Promise<void>>()

  return async function oneByOne<T>(thing: unknown, work: () => Promise<() => T>) {
    while (running.has(thing)) await running.get(thing)
    let done = () => {}
    running.set(thing, new Promise((end) => { done = end }))
    const end = () => {
      running.delete(thing)
      done()
    }
    try {
      const write = await work()
      return () => {
        try {
          return write()
        } finally {
          end()
        }
      }
    } catch (failure) {
      end()
      throw failure
    }
  }
}
