import { authPersistence } from './authPersistence'

/** What a list shows at once on the next visit, for each user apart. */
export const localJsonCache = {
  set: (key: string, value: unknown) => authPersistence.setLocalPersitenceKeyValue(key, JSON.stringify(value)),
  get<T>(key: string): T | null {
    try {
      return JSON.parse(authPersistence.getLocalPersitenceKeyValue(key) || 'null')
    } catch {
      return null
    }
  },
}
