import type { Store } from '../../../model/places/place'
import { broadcast } from '../../core/events'
import { http } from '../../core/http/http'
import { userService } from '../../core/user/userService'

declare module '../../core/events' {
  interface Events {
    /** Prices come from another store now, or from other preferred stores. */
    'preferred-store-changed': number | null
  }
}

/** The approximate place of the user. */
interface GeoLocation {
  locationName: string
  latitude: number | null
  longitude: number | null
  country: string | null
  /** The store whose prices are used. */
  preferredStoreId: number | null
}

export const locationService = {
  /** Returns the place where maps start for new users. It is the same for everybody: the server doesn't look up IP addresses. */
  getGeoLocationFromIp: () => http.get<GeoLocation>('geolocation'),

  /** Saves the user's place. Without a store, the server chooses one nearby. */
  async updateGeoLocation(place: GeoLocation) {
    const kept = await http.put<GeoLocation>('geolocation', place)
    userService.setLocationName(kept.locationName)
    userService.setLatitude(kept.latitude)
    userService.setLongitude(kept.longitude)
    userService.setPreferredStoreId(kept.preferredStoreId)
    userService.setCountry(kept.country)
    broadcast('preferred-store-changed', kept.preferredStoreId)
    return kept
  },

  /** Returns the stores in an area, which is given by two opposite corners. */
  getStores: (lat0: number, lng0: number, lat1: number, lng1: number) => http.get<Store[]>('store', { lat0, lng0, lat1, lng1 }),
}
