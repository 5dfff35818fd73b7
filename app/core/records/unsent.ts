import { computed } from 'vue'
import { authPersistence, perUser } from '../device/authPersistence'

/**
 * A text that the user has written but not sent. Stored on the device, also over a reload, until it is set to null:
 *   const text = unsent<string>(() => `client/${client.id}`)
 */
export const unsent = <T>(place: () => string) => computed<T | null>({
  get: () => authPersistence.getJson<T>(perUser(`unsent-${place()}`)),
  set: (content) => authPersistence.setJson(perUser(`unsent-${place()}`), content),
})

// When another tab has sent a text, the same text is removed here. Otherwise it would be sent twice.
globalThis.addEventListener?.('storage', ({ key, oldValue, newValue }) => {
  const name = key?.slice('ls.'.length) ?? ''
  const isSent = name.includes('-unsent-') && newValue === '""'
  if (isSent && JSON.stringify(authPersistence.getValue(name)) === oldValue) authPersistence.setValue(name, null)
})
