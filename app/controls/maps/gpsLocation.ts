import { getAppId } from '../../core/device/appId'
import { http } from '../../core/http/http'
import { nativeBridge, type NativeLocation } from '../../core/device/nativeBridge'
import { handlePermissionsError } from '../../core/dialogs/permissionsError'
import { res, type TextKey } from '../../core/texts/texts'

interface GPSPosition { lat: number, lng: number, dateTime: string, id: number }

/**
 * Returns the position of the device, and stores it on the server. `manual` marks it as stored at the user's request.
 * Undefined if the device returns no position, or if the phone app has no permission, which the user is told. Rejects on other errors.
 */
export async function getGPSLocation(manual?: boolean): Promise<GPSPosition | undefined> {
  const found = await (nativeBridge.isApp() ? askPhone() : askBrowser())
  if (!found) return undefined
  const { lat, lng, dateTime = new Date().toISOString() } = found
  const fix = { dateTime, latitude: lat, longitude: lng, deviceName: getAppId() }
  const { id } = await http.post<{ id: number }>('location', fix, { manual })
  return { lat, lng, dateTime, id }
}

const unknown = (code = 2) => ({ errorMsg: res(`LOC.ERROR${code}` as TextKey) })

const askPhone = () => new Promise<NativeLocation | undefined>((found, fail) => {
  const permissions = 'ACCESS_COARSE_LOCATION,ACCESS_FINE_LOCATION'
  nativeBridge.askPermissions(permissions, (granted) => {
    if (!granted) {
      handlePermissionsError({ permissions })
      found(undefined)
    } else if (!nativeBridge.getLocation(found)) fail(unknown())
  })
})

const askBrowser = () => new Promise<NativeLocation | undefined>((found, fail) => {
  if (!navigator.geolocation) return fail(unknown())
  navigator.geolocation.getCurrentPosition(
    ({ coords: { latitude: lat, longitude: lng } }) => found(lat && lng ? { lat, lng } : undefined),
    ({ code }) => fail(unknown(code)),
  )
})
