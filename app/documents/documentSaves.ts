import { addPromise } from './pendingWrites'

/**
 * Decides when a document is saved: at once, or shortly after the last change, so that many fast changes become one request.
 *   const saves = documentSaves(store, (failure) => showError(failure, { retry: () => saves.later() }))
 */
export function documentSaves(store: () => Promise<unknown>, failed: (failure: unknown) => unknown) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waitingSave: { done: Promise<void>, end: () => void } | undefined

  function begin() {
    let end = () => {}
    const done = addPromise(new Promise<void>((resolve) => { end = resolve }))
    return { done, end }
  }

  /** Saves at once. Rejects with the server's response when that fails. */
  async function now() {
    clearTimeout(timer)
    const { end } = waitingSave ?? {}
    waitingSave = undefined
    try {
      await store()
    } finally {
      end?.()
    }
  }
  const saveOrReport = () => now().catch(failed)

  return {
    now,
    /** Saves when nothing has changed for `delay` milliseconds. Resolves when that save has ended, successful or not. */
    later(delay = 250) {
      waitingSave ??= begin()
      clearTimeout(timer)
      timer = setTimeout(saveOrReport, delay)
      return waitingSave.done
    },
    isWaiting: () => !!waitingSave,
    /** Saves at once if a save is waiting. */
    async finish() { if (waitingSave) await saveOrReport() },
  }
}
