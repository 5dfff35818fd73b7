import { authPersistence } from '../device/authPersistence'

const { getUserId, getValue, setValue, setUserValue } = authPersistence
const own = (key: string) => `LocalCache-${getUserId() || ''}-${key}`

/** What a list shows at once on the next visit, for each user apart. */
export const localJsonCache = {
  /** All guests of this device have one, so that of a guest goes with them. */
  set: (key: string, value: unknown) => (getUserId() ? setValue : setUserValue)(own(key), JSON.stringify(value)),
  get<T>(key: string): T | null {
    try {
      return JSON.parse(getValue(own(key)) || 'null')
    } catch {
      return null
    }
  },
}
