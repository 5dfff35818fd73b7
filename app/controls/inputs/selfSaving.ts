import { ref } from 'vue'

/**
 * Saves a field by itself, soon after its last change and when it loses the focus. Each value is saved once, one save after the other:
 *   const field = selfSaving(() => updateClient(client).catch(handleError))
 * If saving fails, the field tries again at the next change, or when it loses the focus again.
 */
export function selfSaving(save: () => unknown, delay = 500) {
  const isChanged = ref(false)
  const nothing = Symbol('nothing')
  let value: unknown
  let saved: unknown
  let timer: ReturnType<typeof setTimeout>
  let isSaving = false

  /** Notes a change and saves it after `delay`. Changing back to the former value needs no request. */
  function change(now: unknown, former?: unknown) {
    if (!isChanged.value) saved = former
    isChanged.value = true
    value = now
    clearTimeout(timer)
    timer = setTimeout(saveNow, delay)
  }

  async function saveNow() {
    clearTimeout(timer)
    if (!isChanged.value || isSaving) return
    const sent = value
    if (sent !== saved) {
      saved = sent
      isSaving = true
      // If the page is closed during this save, no other one can follow.
      const close = () => { if (value !== sent) save() }
      globalThis.addEventListener?.('pagehide', close)
      try {
        await save()
      } catch {
        // `save` has already shown the error.
        saved = nothing
        isChanged.value = true
        if (sent === value) return
      } finally {
        isSaving = false
        globalThis.removeEventListener?.('pagehide', close)
      }
    }
    if (sent === value) isChanged.value = false
    else await saveNow()
  }

  return { isChanged, change, saveNow }
}
