import { createMemoryHistory, createWebHistory, type HistoryState } from 'vue-router'
import { nativeBridge } from '../device/nativeBridge'
import { backStack } from './backStack'

// Must be added before vue-router's own listener, which createWebHistory adds.
globalThis.addEventListener?.('popstate', onStep)

/** The browser's history, as vue-router keeps it. */
export const pages = typeof window === 'undefined' ? createMemoryHistory() : createWebHistory('/')

/** The position of the shown screen in the browser's history. */
let shown = 0

/** Stores the history position after a navigation. Returns whether it was a step back. */
export function noteShown() {
  const before = shown
  shown = Number(pages.state.position ?? 0)
  return shown < before
}

/**
 * Call this before a dialog or menu opens, so that the browser's back button can close it. Browsers report a step back only after they
 * have made it; onStep then undoes the step. The first page of a visit has no entry to go back to, so it gets a second one, its twin.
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
    // Nothing to do: a link within the page, or vue-router undoes the step itself because the screen refuses to be left.
  } else if (backStack.coversPage()) {
    takesBack = true
    event.stopImmediatePropagation()
    window.history.go(Number(pages.state.position) - position)
  } else if (hasTwin) {
    // The twin showed the same page, so go back one more step.
    window.history.replaceState(event.state, '', pages.location)
    window.history.back()
  }
}
