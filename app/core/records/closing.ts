import { onScopeDispose } from 'vue'

/** Calls `send` when the page is closed or reloaded, to save the last changes. The user can't see a failure then. */
export function onClosing(send: () => void) {
  globalThis.addEventListener?.('pagehide', send)
  onScopeDispose(() => globalThis.removeEventListener?.('pagehide', send))
}
