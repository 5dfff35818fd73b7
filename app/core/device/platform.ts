import { nativeBridge } from './nativeBridge'

// Which device the page runs on, in a browser too. Whether it runs in the phone app is said by nativeBridge.
export const isAndroid = () => /android/i.test(navigator.userAgent)
export const isiOS = () => /iPhone|iPad|iPod/i.test(navigator.userAgent)

/** Such as 14 or 4.4.2; false on other devices. */
export const getAndroidVersion = (userAgent = navigator.userAgent) => /android\s+([\d.]*)/i.exec(userAgent)?.[1] ?? false

/** The scheme of links that open the phone's map. */
export const getMapScheme = () => (nativeBridge.isNativeiOS() ? 'maps:' : 'geo:')
