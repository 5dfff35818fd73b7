import { getCurrentScope, onScopeDispose } from 'vue'
import { nativeBridge } from '../device/nativeBridge'

interface BackListener {
  goBack: () => void
  canGoBack?: () => boolean
  /** The listener stays after a step back, until its owner removes it. */
  doNotAutoRemoveListener?: boolean
  /** Belongs to a dialog or menu over the page, which the browser's back button closes too. */
  coversPage?: boolean
}

declare global {
  interface Window {
    /** The phone app's native part calls this for its back button. */
    qvHistory: BackNavigationStack
  }
}

/** The listeners for steps back. The one added last goes first. */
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

/** Calls `goBack` at the next step back. Ends with the calling component, controller or effect scope, or by the returned function. */
export function bindGoBack(goBack: () => void, options: Omit<BackListener, 'goBack'> = {}) {
  const listener = { ...options, goBack }
  const unbind = () => backStack.removeListener(listener)
  backStack.addListener(listener)
  if (getCurrentScope()) onScopeDispose(unbind)
  return unbind
}
