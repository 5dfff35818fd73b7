import { customRef, type Ref } from 'vue'
import { authPersistence } from '../device/authPersistence'

/**
 * A ref that the device keeps, with the type of its fallback: const tab = remembered('ClientTab', 'all', ['focus', 'all'])
 * The next visit begins with the fallback when nothing is stored, something that is none of `choices`, or 0.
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
