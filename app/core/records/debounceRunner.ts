import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * Debounces calls: of several calls in a row only the last one runs, after `delay` milliseconds:
 *   const search = debounceRunner(250)
 *   watch(text, () => search.run(load))
 * A waiting call is dropped when the component, controller or effect scope that created the runner ends.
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

  /** Drops the waiting call and runs this action at once. */
  function runNow(action: () => void) {
    cancel()
    action()
  }

  if (getCurrentScope()) onScopeDispose(cancel)
  return { run, runNow, cancel, isWaiting: () => timer !== undefined }
}
