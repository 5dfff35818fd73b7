import { statesAndProvinces } from '../../model/places/regions'
import type { UserSettings } from '../../model/user'
import { authPersistence } from '../core/device/authPersistence'
import { broadcast } from '../core/events'
import { userService } from '../core/user/userService'

/** Stores what the user changed of themselves, and shows the new name everywhere. */
export async function storeUser(changes: Partial<UserSettings>) {
  const region = statesAndProvinces.find(({ short }) => short === changes.state)
  // A region that we don't know tells nothing of the country.
  const country = !region && changes.state ? changes.country : region?.country ?? null
  const place = 'state' in changes && { state: region?.short ?? null, country }
  // No screen asks for that day.
  const stored = await userService.setUserSettings({ ...changes, ...place, dateOfBirth: new Date(1970, 1, 1).toISOString() })
  if (stored.displayName) authPersistence.setUserName(stored.displayName)
  if (stored.fullUserName) authPersistence.setFullUserName(stored.fullUserName)
  broadcast('login-changed', { noClear: true })
  return stored
}
