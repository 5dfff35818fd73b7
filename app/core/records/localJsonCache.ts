import { authPersistence } from '../device/authPersistence'
import { pageBusiness } from '../http/pageBusiness'

const { getUserId, getUserProfile, getValue, setValue, setUserValue } = authPersistence

/** Whoever has several businesses finds the lists of each in it alone, and texts that are not sent yet everywhere. */
function own(key: string) {
  const { businessIds, workspace } = key.startsWith('unsent-') ? {} : getUserProfile() ?? {}
  return `LocalCache-${getUserId() || ''}-${businessIds?.length > 1 ? `${pageBusiness() ?? workspace}-` : ''}${key}`
}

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
