import { authPersistence } from '../device/authPersistence'
import { pageBusiness } from '../http/pageBusiness'

const { getUserId, getUserProfile, getValue, setValue, setUserValue } = authPersistence

/** Returns the storage key. If the user has several businesses, lists have a key for each of them; unsent texts don't. */
function own(key: string) {
  const { businessIds, workspace } = key.startsWith('unsent-') ? {} : getUserProfile() ?? {}
  return `LocalCache-${getUserId() || ''}-${businessIds?.length > 1 ? `${pageBusiness() ?? workspace}-` : ''}${key}`
}

/** Keeps data of the user on the device, such as the first page of a list, which is shown at once on the next visit. */
export const localJsonCache = {
  /** All guests share one key. With setUserValue, the data of a guest is deleted at the end of the session. */
  set: (key: string, value: unknown) => (getUserId() ? setValue : setUserValue)(own(key), JSON.stringify(value)),
  get<T>(key: string): T | null {
    try {
      return JSON.parse(getValue(own(key)) || 'null')
    } catch {
      return null
    }
  },
}
