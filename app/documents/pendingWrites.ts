import { tellOtherTabs } from './otherTabs'

const pending = new Set<Promise<unknown>>()
let stored = 0

/** Notes a write of a document, for whoever must wait for all of them. Answers it unchanged. */
export function addPromise<T>(write: Promise<T>): Promise<T> {
  const settle = () => { pending.delete(write) }
  pending.add(write)
  write.then(settle, settle)
  write.then(() => {
    stored++
    tellOtherTabs()
  }, () => {})
  return write
}

/** Done when nothing is on its way any more, whatever became of it. */
export async function allPromisesFinally() {
  while (pending.size) await Promise.allSettled(pending)
}

/** How many writes have reached the server: whoever reads a document meanwhile may get what stood there before. */
export const countStored = () => stored
