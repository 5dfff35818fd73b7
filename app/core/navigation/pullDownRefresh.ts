import { pageState } from '../pageState'

const state = pageState(() => ({ enabled: false, pauses: 0 }))

/** Whether pulling the page down refreshes it. StickyHeader enables this at the top of a page; dialogs and menus pause it. */
export const pullDownRefresh = {
  setEnabled(enabled: boolean) {
    if (!state.pauses) state.enabled = enabled
  },
  isEnabled: () => state.enabled && !state.pauses,
  /** Returns the function that ends the pause. */
  pause() {
    let paused = true
    state.pauses++
    return () => {
      if (paused) state.pauses--
      paused = false
    }
  },
}
