import { addPromise } from './pendingWrites'

/**
 * When a document is saved: a moment after the last change, so that a burst of them is one request, or at once.
 *   const saves = documentSaves(store, (failure) => showError(failure, { retry: () => saves.later() }))
 */
export function documentSaves(store: () => Promise<unknown>, failed: (failure: unknown) => unknown) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let burst: { done: Promise<void>, end: () => void } | undefined

  function begin() {
    let end = () => {}
    const done = addPromise(new Promise<void>((resolve) => { end = resolve }))
    return { done, end }
  }

  /** Fails with the server's answer. */
  async function now() {
    clearTimeout(timer)
    const { end } = burst ?? {}
    burst = undefined
    try {
      await store()
    } finally {
      end?.()
    }
  }
  const orSay = () => now().catch(failed)

  return {
    now,
    /** Done when the burst is stored, or its user has read why it isn't. */
    later(delay = 250) {
      burst ??= begin()
      clearTimeout(timer)
      timer = setTimeout(orSay, delay)
      return burst.done
    },
    isWaiting: () => !!burst,
    /** What waits goes out at once. */
    async finish() { if (burst) await orSay() },
  }
}
