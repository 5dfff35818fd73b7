import { pageState } from './pageState'

const state = pageState(() => ({ enabled: false, pauses: 0 }))

/** Whether pulling a page down refreshes it. Each dialog, menu or editor pauses it while it is open. */
export const pullDownRefresh = {
  setEnabled(enabled: boolean) {
    if (!state.pauses) state.enabled = enabled
  },
  isEnabled: () => state.enabled && !state.pauses,
  /** Answers the function that ends this pause, once. */
  pause() {
    let paused = true
    state.pauses++
    return () => {
      if (paused) state.pauses--
      paused = false
    }
  },
}
