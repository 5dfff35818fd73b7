import { ownProvider, type UserInfo } from '../../model/user'
import { version } from '../../model/version'
import { analyticsService } from '../core/device/analytics'
import { authPersistence } from '../core/device/authPersistence'
import { createOnce } from '../core/records/createOnce'
import { http } from '../core/http/http'
import { nativeBridge } from '../core/device/nativeBridge'
import { timeZone } from '../core/device/timeZone'
import { pageState } from '../core/pageState'
import { isSignedIn } from '../core/user/signedIn'
import { res } from '../core/texts/texts'
import { postNotificationToken } from '../core/http/userId'
import { userService } from '../core/user/userService'
import { waitStart } from '../core/dialogs/waits'
import { clearSession, session, storeUserInfo } from './session'

/** An external provider that users can sign in with. */
export interface Provider { Name: string }

/** Request key of the account being created. If a response is lost, the next try continues with the same account. */
const creation = pageState(() => ({ once: createOnce() }))

/** Requests to sign in and out, and to create and change accounts. */
export const authService = {
  async logIn(userName: string, email: string | null, password: string) {
    console.log('Request for a token.')
    const form = { grant_type: 'password', client_id: 'bildora', username: userName, email: String(email), password }
    const user = await http.post<UserInfo>('Token', new URLSearchParams(form))
    analyticsService.sendEvent('login')
    storeUserInfo(user)
  },

  /** Loads the data of the account again. Never fails: without a response, the stored data is kept. */
  async refreshUserInfo() {
    if (!authPersistence.getToken()) return
    const asked = authPersistence.getUserId()
    // First request after signing in with an external provider: the guest id lets the server transfer what the guest has entered.
    const guest = !isSignedIn() && authPersistence.getGuestAuth()
    const request = { url: 'Account/UserInfo', query: { timeZone: timeZone() }, headers: guest ? { 'Guest-Auth': guest } : undefined }
    const user = await http.send<UserInfo>(request).then(({ data }) => data, () => undefined)
    // Meanwhile the user may have signed out, or somebody else may have signed in.
    if (user && authPersistence.getToken() && asked === authPersistence.getUserId()) storeUserInfo(user, { refreshed: true })
  },

  getSignInProviders: () => http.get<Provider[]>('Account/ExternalLogins', { returnUrl: '/', generateState: true }),

  /** Registers, then signs in. `more` contains additional fields that the server has asked for, such as the token of a captcha. */
  async createAccount(email: string, password: string, confirmation: string, more: object = {}) {
    const account = {
      ...more,
      UserName: null,
      Email: email,
      Password: password,
      ConfirmPassword: confirmation,
      LocationName: userService.getLocationName(),
      Latitude: userService.getLatitude(),
      Longitude: userService.getLongitude(),
      PreferredStoreId: userService.getPreferredStoreId(),
      Country: userService.getCountry(),
      Lang: authPersistence.getLang(),
      AnalyticsEnabled: analyticsService.getAnalyticsEnabled(),
      TimeZone: timeZone(),
      Platform: nativeBridge.getPlatform(),
      Landing: authPersistence.getValue('landing'),
    }
    await creation.once(async (requestKey) => {
      const { userName } = await http.post<{ userName: string }>('Account/Register', account, { requestKey })
      await authService.logIn(userName, email, password)
    }, [email, password])
  },

  forgotPassword: (email: string) => http.post('Account/ForgotPassword', { Email: email }),

  changePassword: ({ password, newPassword, confirmPassword }: Record<'password' | 'newPassword' | 'confirmPassword', string>, requestKey: string) =>
    http.post('Account/ChangePassword', { OldPassword: password, NewPassword: newPassword, ConfirmPassword: confirmPassword }, { requestKey }),

  /** `password` is empty for accounts of external providers. */
  async changeAccountEmail(email: string, password: string) {
    const user = await http.post<UserInfo>('Account/ChangeEmail', { Email: email, Password: password })
    storeUserInfo(user)
    return user
  },

  /** Deletes the account and ends all its sessions. Signing in again within a week restores it. */
  deleteAccount: () => http.post('deletealluserdata'),

  logOut() {
    analyticsService.sendEvent('logout')
    const wasGod = authPersistence.getGodMode()
    const refreshToken = authPersistence.getRefreshToken()
    clearSession()
    postNotificationToken()
    if (!wasGod) setTimeout(() => http.post('Account/Logout', { refresh_token: refreshToken }).catch(() => {}), 250)
  },

  /** Reloads the page if its version is too old for the server. The Android app updates itself instead. */
  validateAppVersion() {
    if (!isOlder(version, session.minVersion)) return
    if (nativeBridge.validateAppVersion()) return
    console.log(`Reload page because the application version is smaller from what is on server side. (${version}) < (${session.minVersion})`)
    location.reload()
  },

  /** Opens the sign-in page of the external provider; complete-signin.html brings the user back. */
  signInProvider({ Name }: Provider) {
    const base = new URL('/', document.baseURI).href
    const returnAddress = `${base}complete-signin.html?returnUrl=${base}`
    const query = `provider=${encodeURIComponent(Name)}&response_type=token&client_id=${ownProvider}&redirect_uri=${encodeURIComponent(returnAddress)}`
    const address = `${base}vostrand/api/Account/ExternalLogin?${query}`
    // complete-signin.html checks this mark: without it, the sign-in wasn't started here.
    sessionStorage.setItem('signing-in', '1')
    setTimeout(waitStart({ message: res('QV.LOADING') }), 6000)
    console.log(`Navigate To: ${address}`)
    location.assign(address)
  },
}

const numbers = (text: string) => (/^\d+\.\d+$/.test(text) ? text : '1.0').split('.').map(Number)

/** Returns whether `current` is older than `minimum`. Versions look like "2.10"; any other text counts as 1.0. */
export function isOlder(current: string, minimum: string) {
  const [[major, minor], [leastMajor, leastMinor]] = [numbers(current), numbers(minimum)]
  return major < leastMajor || (major === leastMajor && minor < leastMinor)
}
