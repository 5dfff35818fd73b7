import { createMemoryHistory, createWebHistory, type HistoryState } from 'vue-router'
import { nativeBridge } from '../device/nativeBridge'
import { backStack } from './backStack'

// Added before vue-router's own listener, which comes with createWebHistory.
globalThis.addEventListener?.('popstate', onStep)

/** The browser's history, as vue-router keeps it. */
export const pages = typeof window === 'undefined' ? createMemoryHistory() : createWebHistory('/')

/** The position of the shown screen in that history. */
let shown = 0

/** A change of address has led somewhere. Answers whether that was a step back. */
export function noteShown() {
  const before = shown
  shown = Number(pages.state.position ?? 0)
  return shown < before
}

/**
 * Browsers tell of a step back after they have made it. Where a dialog lay over the page, that step is undone and the dialog closes
 * instead. The first page of a visit has no entry to step back to, so it gets a second one, its twin.
 */
export function preparePageBefore() {
  if (typeof window === 'undefined' || nativeBridge.isApp() || pages.state.back || pages.state.position !== shown) return
  pages.replace(pages.location, { hasTwin: true })
  pages.push(pages.location)
  noteShown()
}

let takesBack = false

function onStep(event: PopStateEvent) {
  const { position, hasTwin } = (event.state ?? {}) as HistoryState
  if (takesBack) {
    takesBack = false
    event.stopImmediatePropagation()
    backStack.goBack()
  } else if (typeof position !== 'number' || position === shown) {
    // A link within the page, or a step that vue-router takes back itself: a screen may refuse to be left.
  } else if (backStack.coversPage()) {
    takesBack = true
    event.stopImmediatePropagation()
    window.history.go(Number(pages.state.position) - position)
  } else if (hasTwin) {
    // The twin shows the same page: one step more.
    window.history.replaceState(event.state, '', pages.location)
    window.history.back()
  }
}
