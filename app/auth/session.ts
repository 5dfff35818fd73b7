import type { UserInfo } from '../../model/user'
import { authPersistence } from '../core/device/authPersistence'
import { broadcast } from '../core/events'
import { withTexts } from '../core/texts/texts'
import { pageBusiness, switchBusiness } from '../core/http/pageBusiness'
import { pageState } from '../core/pageState'
import { screen } from '../core/navigation/router'
import { isSignedIn } from '../core/user/signedIn'
import { postNotificationToken } from '../core/http/userId'
import { userService } from '../core/user/userService'

/** The lowest version of the application that the server accepts, from the last response about the user. */
export const session = pageState(() => ({ minVersion: '1.0' }))

/** Stores who is signed in, for this page, later visits and other tabs, and informs the application. */
export function storeUserInfo(user: UserInfo, { refreshed = false } = {}) {
  const userId = String(user.userId ?? '')
  const former = authPersistence.getUserId()
  if (!former) authPersistence.takeAlong(userId)
  else if (former !== userId) authPersistence.forgetUserValues()

  // Only responses to a sign-in contain tokens.
  if (user.access_token) authPersistence.setToken(user.access_token)
  if (user.workspace || former !== userId) switchBusiness(user.workspace)
  if (user.refresh_token) authPersistence.setRefreshToken(user.refresh_token)
  authPersistence.setUserName(user.userName)
  authPersistence.setTestGroup(user.testGroup)
  authPersistence.setProvider(user.provider)
  authPersistence.setFullUserName(user.fullUserName)
  authPersistence.setEmail(user.email)
  authPersistence.setShowroomId(user.showroomId)
  authPersistence.setCountry(user.country)
  authPersistence.setCurrency(user.currency)
  authPersistence.setUnitSystem(user.unitSystem)
  authPersistence.setAnalyticsEnabled(user.analyticsEnabled)
  if (user.locationName || !refreshed) storeLocation(user.locationName ? user : {})
  else if (user.country) userService.setCountry(user.country)
  session.minVersion = user.minVersion ?? '1.0'
  // The other tabs read all values above when the id changes, so the id is set last.
  authPersistence.setUserId(userId)

  console.log(`Display name and token set locally (${user.userName}, ${user.provider}, ${user.email})`)
  postNotificationToken()
  broadcast('login-changed', { noClear: refreshed })
  if (user.accountKept) withTexts(() => import('./accountKept')).then(({ notifyAccountKept }) => notifyAccountKept()).catch(() => {})
}

/** Removes the user and the guest id. */
export function clearSession() {
  authPersistence.forgetUserValues()
  switchBusiness()
  storeLocation({})
  const keys = ['Token', 'RefreshToken', 'Guest-Auth', 'UserName', 'TestGroup', 'FullUserName', 'Provider', 'Email', 'ShowroomId',
    'Country', 'GodMode', 'UserId']
  for (const key of keys) authPersistence.setValue(key, null)
  broadcast('login-changed')
}

/** Follows a sign-in or sign-out in another tab: otherwise this tab would save data as one user while showing another. */
export function followOtherTabs() {
  let last: { user?: string, business?: number | null } = {}
  window.addEventListener('storage', ({ key }) => {
    if (key !== 'ls.UserId') return
    const showsRecords = isSignedIn()
    const user = authPersistence.getUserId()
    if (user) last = { user, business: pageBusiness() }
    authPersistence.forgetMemory()
    // If the same user signs in again, the tab goes on in the same business.
    switchBusiness(authPersistence.getUserId() === last.user ? last.business : null)
    broadcast('login-changed')
    if (showsRecords) screen.key++
    else broadcast('seen-again')
  })
}

function storeLocation({ locationName, latitude, longitude, preferredStoreId, country }: UserInfo) {
  userService.setLocationName(locationName)
  userService.setLatitude(latitude)
  userService.setLongitude(longitude)
  userService.setPreferredStoreId(preferredStoreId)
  userService.setCountry(country)
}
