import { getCurrentScope, onScopeDispose } from 'vue'
import { nativeBridge } from '../device/nativeBridge'

interface BackListener {
  goBack: () => void
  canGoBack?: () => boolean
  /** Stays after it has handled a step back; its owner removes it. */
  doNotAutoRemoveListener?: boolean
  /** Lies over the page: the browser's back closes it, too. */
  coversPage?: boolean
}

declare global {
  interface Window {
    /** The phone's native part finds the stack of back steps here. */
    qvHistory: BackNavigationStack
  }
}

/** What was opened last closes first. */
export class BackNavigationStack {
  private listeners: BackListener[] = []

  addListener(listener: BackListener) {
    this.listeners.push(listener)
  }

  removeListener(listener: BackListener) {
    const index = this.listeners.indexOf(listener)
    if (index >= 0) this.listeners.splice(index, 1)
  }

  private newest() {
    return this.listeners.findLast(({ canGoBack }) => !canGoBack || canGoBack())
  }

  canGoBack() {
    return !!this.newest()
  }

  coversPage() {
    return this.listeners.some(({ coversPage }) => coversPage)
  }

  any() {
    return this.listeners.length > 0
  }

  goBack() {
    const listener = this.newest()
    if (!listener) return void nativeBridge.goBack()
    if (!listener.doNotAutoRemoveListener) this.listeners.splice(this.listeners.lastIndexOf(listener), 1)
    listener.goBack()
  }
}

export const backStack = new BackNavigationStack()
if (typeof window !== 'undefined') window.qvHistory = backStack

/** Answers the next step back, until the component, controller or scope that asked ends, or the returned function is called. */
export function bindGoBack(goBack: () => void, options: Omit<BackListener, 'goBack'> = {}) {
  const listener = { ...options, goBack }
  const unbind = () => backStack.removeListener(listener)
  backStack.addListener(listener)
  if (getCurrentScope()) onScopeDispose(unbind)
  return unbind
}
