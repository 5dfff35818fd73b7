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

// All tabs show the same unsent text. Otherwise one tab would overwrite the text of another, or send a text that was sent there.
globalThis.addEventListener?.('storage', ({ key }) => {
  const name = key?.slice('ls.'.length) ?? ''
  if (name.includes('-unsent-')) authPersistence.reread(name)
})
