import { statesAndProvinces } from '../../model/places/regions'
import type { UserSettings } from '../../model/user'
import { authPersistence } from '../core/device/authPersistence'
import { broadcast } from '../core/events'
import { userService } from '../core/user/userService'

/** Saves changes of the user's personal data, and shows the new name everywhere. */
export async function storeUser(changes: Partial<UserSettings>) {
  const region = statesAndProvinces.find(({ short }) => short === changes.state)
  // The country follows from the region, unless that is missing in our list.
  const country = !region && changes.state ? changes.country : region?.country ?? null
  const place = 'state' in changes && { state: region?.short ?? null, country }
  // A fixed date: no screen asks for it.
  const stored = await userService.setUserSettings({ ...changes, ...place, dateOfBirth: new Date(1970, 1, 1).toISOString() })
  if (stored.displayName) authPersistence.setUserName(stored.displayName)
  if (stored.fullUserName) authPersistence.setFullUserName(stored.fullUserName)
  broadcast('login-changed', { noClear: true })
  return stored
}
