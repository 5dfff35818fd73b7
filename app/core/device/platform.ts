import { nativeBridge } from './nativeBridge'

// The device, also when the page runs in a browser. Use nativeBridge to know whether it runs in the phone app.
export const isAndroid = () => /android/i.test(navigator.userAgent)
export const isiOS = () => /iPhone|iPad|iPod/i.test(navigator.userAgent)

/** Returns the version of Android, such as 14 or 4.4.2; false on other devices. */
export const getAndroidVersion = (userAgent = navigator.userAgent) => /android\s+([\d.]*)/i.exec(userAgent)?.[1] ?? false

/** Returns the scheme of links that open the phone's map. */
export const getMapScheme = () => (nativeBridge.isNativeiOS() ? 'maps:' : 'geo:')
