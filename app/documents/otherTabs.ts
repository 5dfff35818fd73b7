import { onScopeDispose } from 'vue'
import { authPersistence } from '../core/device/authPersistence'
import { debounceRunner } from '../core/records/debounceRunner'

const key = 'DocumentStored'

/** Something of a document has been stored. */
export const tellOtherTabs = () => authPersistence.setValue(key, Date.now())

/** Calls `read` after another tab has stored something, as soon as this one is seen. */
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
