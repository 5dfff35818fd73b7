import { computed } from 'vue'
import { authPersistence } from '../device/authPersistence'
import { localJsonCache } from './localJsonCache'

/**
 * A text that the user has written but not sent. Stored on the device, also over a reload, until it is set to null:
 *   const text = unsent<string>(() => `client/${client.id}`)
 */
export const unsent = <T>(place: () => string) => computed<T | null>({
  get: () => localJsonCache.get<T>(`unsent-${place()}`),
  set: (content) => localJsonCache.set(`unsent-${place()}`, content),
})

// When another tab has sent a text, the same text is removed here. Otherwise it would be sent twice.
globalThis.addEventListener?.('storage', ({ key, oldValue, newValue }) => {
  const name = key?.slice('ls.'.length) ?? ''
  const isSent = name.includes('-unsent-') && newValue === '"null"'
  if (isSent && JSON.stringify(authPersistence.getValue(name)) === oldValue) authPersistence.setValue(name, 'null')
})
