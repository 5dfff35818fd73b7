import { pageState } from '../pageState'

const state = pageState(() => ({ enabled: false, pauses: 0 }))

/** Whether pulling a page down refreshes it: the sticky page head says so at the page's top. What covers the page pauses it. */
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
