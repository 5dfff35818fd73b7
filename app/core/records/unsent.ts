import { computed } from 'vue'
import { localJsonCache } from './localJsonCache'

/**
 * A text that the user has written but not sent. Stored on the device, also over a reload, until it is set to null:
 *   const text = unsent<string>(() => `client/${client.id}`)
 */
export const unsent = <T>(place: () => string) => computed<T | null>({
  get: () => localJsonCache.get<T>(`unsent-${place()}`),
  set: (content) => localJsonCache.set(`unsent-${place()}`, content),
})
