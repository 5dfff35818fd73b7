import { notifyOtherTabs } from './otherTabs'

const pending = new Set<Promise<unknown>>()
let stored = 0

/** Registers a running write request, so that allPromisesFinally() waits for it. Returns the same promise. */
export function addPromise<T>(write: Promise<T>): Promise<T> {
  const settle = () => { pending.delete(write) }
  pending.add(write)
  write.then(settle, settle)
  write.then(() => {
    stored++
    notifyOtherTabs()
  }, () => {})
  return write
}

/** Resolves when no write request is running any more, whether they succeeded or failed. */
export async function allPromisesFinally() {
  while (pending.size) await Promise.allSettled(pending)
}

/** Returns the number of successful write requests. If it changes while a document is being loaded, that response may be outdated. */
export const countStored = () => stored
