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

/** A sign-in with accounts of somebody else. */
export interface Provider { Name: string }

/** The account that is being created: whoever got no answer goes on with the next try, until they are signed in. */
const creation = pageState(() => ({ once: createOnce() }))

/** Signs in and out, and creates and changes accounts. */
export const authService = {
  async logIn(userName: string, email: string | null, password: string) {
    console.log('Request for a token.')
    const form = { grant_type: 'password', client_id: 'bildora', username: userName, email: String(email), password }
    const user = await http.post<UserInfo>('Token', new URLSearchParams(form))
    analyticsService.sendEvent('login')
    storeUserInfo(user)
  },

  /** Reads the account anew. Never fails: what is stored stays. */
  async refreshUserInfo() {
    if (!authPersistence.getToken()) return
    const asked = authPersistence.getUserId()
    // After a provider's sign-in this is the first request: the server hands over what the guest has entered.
    const guest = !isSignedIn() && authPersistence.getGuestAuth()
    const request = { url: 'Account/UserInfo', query: { timeZone: timeZone() }, headers: guest ? { 'Guest-Auth': guest } : undefined }
    const user = await http.send<UserInfo>(request).then(({ data }) => data, () => undefined)
    // Meanwhile the user may have signed out, or another one in.
    if (user && authPersistence.getToken() && asked === authPersistence.getUserId()) storeUserInfo(user, { refreshed: true })
  },

  getSignInProviders: () => http.get<Provider[]>('Account/ExternalLogins', { returnUrl: '/', generateState: true }),

  /** Registers, then signs in. The server may ask for `more`, such as a captcha's token. */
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

  /** Without a password, for accounts of other providers. */
  async changeAccountEmail(email: string, password: string) {
    const user = await http.post<UserInfo>('Account/ChangeEmail', { Email: email, Password: password })
    storeUserInfo(user)
    return user
  },

  /** Ends all sign-ins; signing in within a week keeps the account. */
  deleteAccount: () => http.post('deletealluserdata'),

  logOut() {
    analyticsService.sendEvent('logout')
    const wasGod = authPersistence.getGodMode()
    const refreshToken = authPersistence.getRefreshToken()
    clearSession()
    postNotificationToken()
    if (!wasGod) setTimeout(() => http.post('Account/Logout', { refresh_token: refreshToken }).catch(() => {}), 250)
  },

  /** A page that is older than what the server accepts loads itself anew; the Android app brings itself up to date. */
  validateAppVersion() {
    if (!isOlder(version, session.minVersion)) return
    if (nativeBridge.validateAppVersion()) return
    console.log(`Reload page because the application version is smaller from what is on server side. (${version}) < (${session.minVersion})`)
    location.reload()
  },

  /** Leaves the page for the provider's own; complete-signin.html brings the user back. */
  signInProvider({ Name }: Provider) {
    const base = new URL('/', document.baseURI).href
    const returnAddress = `${base}complete-signin.html?returnUrl=${base}`
    const query = `provider=${encodeURIComponent(Name)}&response_type=token&client_id=${ownProvider}&redirect_uri=${encodeURIComponent(returnAddress)}`
    const address = `${base}vostrand/api/Account/ExternalLogin?${query}`
    // Whoever comes back without this mark was not sent by us.
    sessionStorage.setItem('signing-in', '1')
    setTimeout(waitStart({ message: res('QV.LOADING') }), 6000)
    console.log(`Navigate To: ${address}`)
    location.assign(address)
  },
}

const numbers = (text: string) => (/^\d+\.\d+$/.test(text) ? text : '1.0').split('.').map(Number)

/** Compares major.minor; anything else counts as 1.0. */
export function isOlder(current: string, minimum: string) {
  const [[major, minor], [leastMajor, leastMinor]] = [numbers(current), numbers(minimum)]
  return major < leastMajor || (major === leastMajor && minor < leastMinor)
}
