import { nativeBridge } from '../device/nativeBridge'
import { settings } from '../settings'

/** Where the server is. Requests need none of this: `http` finds its way. */
export const serverUrls = {
  /** The absolute address, for links that leave the page. */
  domainName: () => (window.DEBUG ? settings.developmentServer : window.TEST ? settings.testServer : settings.server),
  baseUrl: () => 'vostrand/',
  apiUrl: () => `vostrand/${nativeBridge.isApp() ? `m/${nativeBridge.apiVersion()}` : 'api'}/`,
  /** For uploads by the phone's native part. */
  apiUrlWithDomain: () => `${serverUrls.domainName()}/${serverUrls.apiUrl()}`,
}
