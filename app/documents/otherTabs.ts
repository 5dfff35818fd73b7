import { onScopeDispose } from 'vue'
import { authPersistence } from '../core/device/authPersistence'
import { debounceRunner } from '../core/records/debounceRunner'

const key = 'DocumentStored'

/** Tells the other tabs that a document was saved. */
export const notifyOtherTabs = () => authPersistence.setValue(key, Date.now())

/** Calls `read` after another tab has saved a document, but not before this tab is visible. */
export function followOtherTabs(read: () => unknown) {
  const pause = debounceRunner(500)
  let isBehind = false
  function catchUp() {
    if (!isBehind || document.hidden) return
    isBehind = false
    read()
  }
  function noteChange(event: StorageEvent) {
    if (event.key !== `ls.${key}`) return
    isBehind = true
    pause.run(catchUp)
  }
  globalThis.addEventListener?.('storage', noteChange)
  globalThis.document?.addEventListener('visibilitychange', catchUp)
  onScopeDispose(() => {
    globalThis.removeEventListener?.('storage', noteChange)
    globalThis.document?.removeEventListener('visibilitychange', catchUp)
  })
}
