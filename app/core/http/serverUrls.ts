import { nativeBridge } from '../device/nativeBridge'
import { settings } from '../settings'

/** Addresses of the server. Not needed for requests: `http` adds them itself. */
export const serverUrls = {
  /** Returns the absolute address, for links that are used outside of the application. */
  domainName: () => (window.DEBUG ? settings.developmentServer : window.TEST ? settings.testServer : settings.server),
  baseUrl: () => 'vostrand/',
  apiUrl: () => `vostrand/${nativeBridge.isApp() ? `m/${nativeBridge.apiVersion()}` : 'api'}/`,
  /** Returns the address for uploads by the phone app's native part. */
  apiUrlWithDomain: () => `${serverUrls.domainName()}/${serverUrls.apiUrl()}`,
}
