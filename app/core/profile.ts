import { guestProfile, type UserProfile } from '../../model/user'
import { authPersistence } from './authPersistence'
import { broadcast } from './events'
import { http } from './http'
import { userState } from './pageState'

declare module './events' {
  interface Events {
    /** The rights of the user changed; sent when the new ones are in place. */
    'profile-changed': { profile: UserProfile }
  }
}

const current = userState(() => ({ profile: undefined as UserProfile | undefined }))

/** The rights of the user in the current business; a guest has all. */
export function getUserProfile(): UserProfile {
  return current.profile ?? authPersistence.getUserProfile() ?? guestProfile(authPersistence.getFirstStartDate().toISOString())
}

export function setUserProfile(profile: UserProfile | null) {
  current.profile = profile ?? undefined
  authPersistence.setUserProfile(profile)
  return profile
}

/** Asks the server; a failure leaves the profile as it is. */
export async function refreshUserProfile() {
  const asked = authPersistence.getUserId()
  const profile = await http.get<UserProfile>('profile').catch(() => undefined)
  // An answer for somebody who has signed out meanwhile must not give the next one their rights.
  if (!profile || asked !== authPersistence.getUserId() || JSON.stringify(profile) === JSON.stringify(getUserProfile())) return
  setUserProfile(profile)
  setTimeout(() => broadcast('profile-changed', { profile }))
}
