import { guestProfile, type UserProfile } from '../../../model/user'
import { authPersistence } from '../device/authPersistence'
import { broadcast } from '../events'
import { http } from '../http/http'
import { pageBusiness, workIn } from '../http/pageBusiness'
import { nativeBridge } from '../device/nativeBridge'
import { userState } from '../pageState'

declare module '../events' {
  interface Events {
    /** The rights of the user changed; sent when the new ones are in place. */
    'profile-changed': { profile: UserProfile }
  }
}

/** What the device knows until the server has answered. Another tab may have left the rights that the user has in another business. */
function storedProfile(): UserProfile | null {
  const last = authPersistence.getUserProfile()
  const here = pageBusiness()
  return here && last?.workspace !== here ? authPersistence.getUserProfile(here) : last
}

const current = userState(() => ({ profile: storedProfile() }))

/** The rights of the user in the current business; a guest has all. */
export function getUserProfile(): UserProfile {
  return current.profile ?? guestProfile(authPersistence.getFirstStartDate().toISOString())
}

export function setUserProfile(profile: UserProfile | null) {
  current.profile = profile
  authPersistence.setUserProfile(profile)
  if (profile?.workspace && (profile.businessIds?.length ?? 0) > 1) authPersistence.setUserProfile(profile, profile.workspace)
  return profile
}

/** Asks the server; a failure leaves the profile as it is. */
export const refreshUserProfile = () => readUserProfile().catch(() => {})

export async function readUserProfile() {
  const [asked, business] = [authPersistence.getUserId(), pageBusiness()]
  const profile = await http.get<UserProfile>('profile')
  // An answer for somebody who has signed out meanwhile must not give the next one their rights, nor take the page back from a switch.
  if (asked !== authPersistence.getUserId() || business !== pageBusiness()) return
  workIn(profile.workspace)
  if (JSON.stringify(profile) === JSON.stringify(getUserProfile())) return
  setUserProfile(profile)
  setTimeout(() => broadcast('profile-changed', { profile }))
}

/** How often the phone tells where it is once a user allows it. */
export const defaultGPSFreqSec = 120

/** Starts or ends what the phone app records of its way, as the profile says. */
export function setupProfile({ backgroundGPSFreqSec: seconds, backgroundGPSKeepOnHighFreq: keepOnHighFreq }: UserProfile) {
  if (!nativeBridge.isApp()) return
  if (!seconds) {
    nativeBridge.configGPSDataCollection(0, 0, false)
    return
  }
  nativeBridge.askPermissions('ACCESS_COARSE_LOCATION,ACCESS_FINE_LOCATION', (granted) => {
    // Without the second permission it records while the app is open.
    const start = () => nativeBridge.configGPSDataCollection(1, seconds, keepOnHighFreq)
    if (granted) nativeBridge.askPermissions('ACCESS_BACKGROUND_LOCATION', start)
  })
}
