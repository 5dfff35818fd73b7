import { computed, reactive, shallowRef, watch } from 'vue'
import type { Store } from '../../../model/places/place'
import { debounceRunner } from '../../core/records/debounceRunner'
import { showError } from '../../core/dialogs/errors'
import { broadcast } from '../../core/events'
import { navigateToFrom } from '../../core/navigation/navigation'
import { validateLogin } from '../../core/user/signedIn'
import { res } from '../../core/texts/texts'
import { userService } from '../../core/user/userService'
import { underWait } from '../../core/dialogs/waits'
import { locationService } from './locationService'
import type { MapLocation, Region } from './map'
import { preferredStoresService } from './preferredStoresService'

export interface StoreMapOptions {
  /** Lets the user choose their place by a click on the map or by the search, and save it by the button "Select". */
  selectUserLocation?: boolean
  /** A click on a store opens a bar with its name and a button that adds it to the preferred stores. */
  allowAddFavorites?: boolean
  /** Shows a search field on the map. */
  search?: boolean
  /** Called when the user has chosen another place. */
  selected?: () => void
}

/** The data of StoreMap.vue: the user's place and the stores around it. For preferred stores, see preferredStoresController(). */
export function storeMapController(options: StoreMapOptions) {
  const stores = shallowRef<Store[]>([])
  const region = debounceRunner(500)

  const location = computed((): MapLocation | null => {
    const [lat, lng] = [userService.getLatitude(), userService.getLongitude()]
    if (lat === null || lng === null) return null
    return { lat, lng, locationName: userService.getLocationName() ?? '', country: userService.getCountry() }
  })

  watch(() => userService.getLocationName(), async (name) => {
    if (name) return
    try {
      const place = await locationService.getGeoLocationFromIp()
      // The user may have signed in meanwhile, which also sets the place.
      if (!userService.getLocationName()) await locationService.updateGeoLocation({ ...place, preferredStoreId: null })
    } catch {
      console.log('getGeoLocationFromIp failed.')
    }
  }, { immediate: true })

  async function selectLocation({ lat, lng, locationName = '', country = null }: MapLocation) {
    options.selected?.()
    try {
      await locationService.updateGeoLocation({ preferredStoreId: null, latitude: lat, longitude: lng, locationName, country })
      userService.setSelectedLocation(true)
    } catch (failure) {
      showError(failure, { retry: () => selectLocation({ lat, lng, locationName, country }) })
    }
  }

  /** Loads the stores of the visible region, unless it is too large. Keeps the stores loaded before, until there are more than 100. */
  const loadStores = ({ northEast, southWest, zoom }: Region) => zoom > 8 && region.run(async () => {
    // Errors are ignored: the next move of the map loads the stores again.
    const found = await locationService.getStores(northEast.lat, northEast.lng, southWest.lat, southWest.lng).catch(() => [])
    const kept = stores.value.length > 100 ? [] : stores.value
    stores.value = [...kept, ...found.filter(({ id }) => !kept.some((store) => store.id === id))]
  })

  const addFavorite = ({ id, ...store }: Store) => validateLogin(async () => {
    try {
      await underWait(() => preferredStoresService.addUserPreferredStore({ ...store, storeId: id }))
      broadcast('refresh-preferred-stores')
      broadcast('toast', { msg: res('MAP.ADDED') })
    } catch (failure) {
      showError(failure)
    }
  })

  const openStore = ({ showroomId }: Store) => showroomId && navigateToFrom(`showroom/${showroomId}`)

  return reactive({ options, location, stores, selectLocation, loadStores, addFavorite, openStore })
}

export type StoreMapModel = ReturnType<typeof storeMapController>
