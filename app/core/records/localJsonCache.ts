import { authPersistence } from '../device/authPersistence'

const { getUserId, getValue, setValue } = authPersistence
const own = (key: string) => `LocalCache-${getUserId() || ''}-${key}`

/** What a list shows at once on the next visit, for each user apart. */
export const localJsonCache = {
  set: (key: string, value: unknown) => setValue(own(key), JSON.stringify(value)),
  get<T>(key: string): T | null {
    try {
      return JSON.parse(getValue(own(key)) || 'null')
    } catch {
      return null
    }
  },
}
