import { customRef, type Ref } from 'vue'
import { authPersistence } from '../device/authPersistence'

/**
 * Returns a ref whose value is stored on the device: const tab = remembered('ClientTab', 'all', ['focus', 'all'])
 * It starts with the fallback if the stored value is missing, falsy (0, false, '') or not one of the `choices`.
 */
export function remembered<T extends string | number | boolean>(key: string, fallback: T, choices?: readonly T[]): Ref<T> {
  const kinds = { string: String, number: Number, boolean: Boolean }
  const stored = authPersistence.getValue(key)
  const known = stored ? kinds[typeof fallback as 'string'](stored) as T : fallback
  let value = choices && !choices.includes(known) ? fallback : known
  return customRef((track, trigger) => ({
    get() {
      track()
      return value
    },
    set(next) {
      value = next
      authPersistence.setValue(key, next)
      trigger()
    },
  }))
}
