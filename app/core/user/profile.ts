import { guestProfile, type UserProfile } from '../../../model/user'
import { authPersistence } from '../device/authPersistence'
import { broadcast } from '../events'
import { http } from '../http/http'
import { pageBusiness, switchBusiness } from '../http/pageBusiness'
import { nativeBridge } from '../device/nativeBridge'
import { userState } from '../pageState'

declare module '../events' {
  interface Events {
    /** The user's rights have changed. getUserProfile() already returns the new ones. */
    'profile-changed': { profile: UserProfile }
  }
}

/** Returns the stored profile of the page's business, for use until the server responds. Another tab may work in another business. */
function storedProfile(): UserProfile | null {
  const last = authPersistence.getUserProfile()
  const here = pageBusiness()
  return here && last?.workspace !== here ? authPersistence.getUserProfile(here) : last
}

const current = userState(() => ({ profile: storedProfile() }))

/** Returns the user's rights in the current business. Guests have full access to all sections. */
export function getUserProfile(): UserProfile {
  return current.profile ?? guestProfile(authPersistence.getFirstStartDate().toISOString())
}

export function setUserProfile(profile: UserProfile | null) {
  current.profile = profile
  authPersistence.setUserProfile(profile)
  if (profile?.workspace && (profile.businessIds?.length ?? 0) > 1) authPersistence.setUserProfile(profile, profile.workspace)
  return profile
}

/** Reads the profile from the server. After a failure, the old profile stays. */
export const refreshUserProfile = () => readUserProfile().catch(() => {})

export async function readUserProfile() {
  const [asked, business] = [authPersistence.getUserId(), pageBusiness()]
  const profile = await http.get<UserProfile>('profile')
  // The user or the business has changed during the request, so the response is outdated.
  if (asked !== authPersistence.getUserId() || business !== pageBusiness()) return
  // Users without a business may join one in another tab: this tab then works there, too.
  switchBusiness(profile.businessIds?.length ? profile.workspace : null)
  if (JSON.stringify(profile) === JSON.stringify(getUserProfile())) return
  setUserProfile(profile)
  setTimeout(() => broadcast('profile-changed', { profile }))
}

/** Seconds between two recorded positions of the phone, when the user switches the recording on. */
export const defaultGPSFreqSec = 120

/** Starts or stops the recording of positions in the phone app, as set in the profile. */
export function setupProfile({ backgroundGPSFreqSec: seconds, backgroundGPSKeepOnHighFreq: keepOnHighFreq }: UserProfile) {
  if (!nativeBridge.isApp()) return
  if (!seconds) {
    nativeBridge.configGPSDataCollection(0, 0, false)
    return
  }
  nativeBridge.askPermissions('ACCESS_COARSE_LOCATION,ACCESS_FINE_LOCATION', (granted) => {
    // Without the background permission, positions are recorded only while the app is open.
    const start = () => nativeBridge.configGPSDataCollection(1, seconds, keepOnHighFreq)
    if (granted) nativeBridge.askPermissions('ACCESS_BACKGROUND_LOCATION', start)
  })
}
