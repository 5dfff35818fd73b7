import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * Of a burst of calls only the last one runs, `delay` milliseconds after it was made:
 *   const search = debounceRunner(250)
 *   watch(text, () => search.run(load))
 * What still waits is dropped with the component, controller or scope that made the runner.
 */
export function debounceRunner(delay: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let dropped: (() => void) | undefined

  function cancel() {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    dropped?.()
  }

  /** `onCancel` runs when this call is dropped. */
  function run(action: () => void, onCancel?: () => void) {
    cancel()
    dropped = onCancel
    timer = setTimeout(() => {
      timer = undefined
      action()
    }, delay)
  }

  /** In place of what waits. */
  function runNow(action: () => void) {
    cancel()
    action()
  }

  if (getCurrentScope()) onScopeDispose(cancel)
  return { run, runNow, cancel, isWaiting: () => timer !== undefined }
}
