import { tellOtherTabs } from './otherTabs'

const pending = new Set<Promise<unknown>>()

/** Notes a write of a document, for whoever must wait for all of them. Answers it unchanged. */
export function addPromise<T>(write: Promise<T>): Promise<T> {
  const settle = () => { pending.delete(write) }
  pending.add(write)
  write.then(settle, settle)
  write.then(tellOtherTabs, () => {})
  return write
}

/** Done when nothing is on its way any more, whatever became of it. */
export async function allPromisesFinally() {
  while (pending.size) await Promise.allSettled(pending)
}
