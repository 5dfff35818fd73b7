import { nativeBridge } from '../device/nativeBridge'

/** Where another site sends somebody back to: this page, in the iOS app by the scheme that opens it. */
export const returnAddress = () =>
  (nativeBridge.isNativeiOS() ? location.href.replace(/^[^:]+/, nativeBridge.getNativeProtocol()) : location.href)
