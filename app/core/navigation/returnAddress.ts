import { nativeBridge } from '../device/nativeBridge'

/** Returns the address of this page, to which another website sends the user back. In the iOS app, its scheme opens the app. */
export const returnAddress = () =>
  (nativeBridge.isNativeiOS() ? location.href.replace(/^[^:]+/, nativeBridge.getNativeProtocol()) : location.href)
