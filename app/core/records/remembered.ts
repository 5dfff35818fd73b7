import { computed, type WritableComputedRef } from 'vue'
import { authPersistence } from '../device/authPersistence'

/** A ref whose value is kept in the browser's storage and has the type of its fallback: const tab = remembered('ClientTab', 'all') */
export function remembered<T extends string | number | boolean>(key: string, fallback: T): WritableComputedRef<T> {
  const kinds = { string: String, number: Number, boolean: Boolean }
  return computed({
    get() {
      const stored = authPersistence.getValue(key)
      return stored === null || stored === '' ? fallback : kinds[typeof fallback as 'string'](stored) as T
    },
    set: (value) => authPersistence.setValue(key, value),
  })
}
