import { onScopeDispose } from 'vue'
import { authPersistence } from '../core/device/authPersistence'
import { debounceRunner } from '../core/records/debounceRunner'

const key = 'DocumentStored'

/** Tells the other tabs that a document was saved. */
export const tellOtherTabs = () => authPersistence.setValue(key, Date.now())

/** Calls `read` after another tab has saved a document, but not before this tab is visible. */
export function followOtherTabs(read: () => unknown) {
  const burst = debounceRunner(500)
  let isBehind = false
  function catchUp() {
    if (!isBehind || document.hidden) return
    isBehind = false
    read()
  }
  function hear(event: StorageEvent) {
    if (event.key !== `ls.${key}`) return
    isBehind = true
    burst.run(catchUp)
  }
  globalThis.addEventListener?.('storage', hear)
  globalThis.document?.addEventListener('visibilitychange', catchUp)
  onScopeDispose(() => {
    globalThis.removeEventListener?.('storage', hear)
    globalThis.document?.removeEventListener('visibilitychange', catchUp)
  })
}
