import { onScopeDispose } from 'vue'

/** Sends what is not stored yet when the page closes or reloads. A failure can't be shown any more. */
export function onClosing(send: () => void) {
  globalThis.addEventListener?.('pagehide', send)
  onScopeDispose(() => globalThis.removeEventListener?.('pagehide', send))
}
