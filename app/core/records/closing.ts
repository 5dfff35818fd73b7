import { onScopeDispose } from 'vue'

/** Sends what is not stored yet when the page closes or reloads. Nobody is left to read why that failed. */
export function onClosing(send: () => void) {
  globalThis.addEventListener?.('pagehide', send)
  onScopeDispose(() => globalThis.removeEventListener?.('pagehide', send))
}
