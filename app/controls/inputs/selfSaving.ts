import { ref } from 'vue'

/**
 * Saves a field by itself, soon after its last change and when it is left, each value once:
 *   const field = selfSaving(() => updateClient(client).catch(handleError))
 * What could not be saved is saved again with the next change, or when the field is left again.
 */
export function selfSaving(save: () => unknown, delay = 500) {
  const isChanged = ref(false)
  const nothing = Symbol('nothing')
  let value: unknown
  let saved: unknown
  let timer: ReturnType<typeof setTimeout>

  /** A change back to the former value needs no saving. */
  function change(now: unknown, former?: unknown) {
    if (!isChanged.value) saved = former
    isChanged.value = true
    value = now
    clearTimeout(timer)
    timer = setTimeout(saveNow, delay)
  }

  async function saveNow() {
    clearTimeout(timer)
    if (!isChanged.value) return
    const sent = value
    if (sent !== saved) {
      saved = sent
      try {
        await save()
      } catch {
        // Who saves has shown why.
        saved = nothing
        isChanged.value = true
        return
      }
    }
    if (sent === value) isChanged.value = false
  }

  return { isChanged, change, saveNow }
}
