import { storeMapController } from '../controls/maps/storeMapController'
import { closeHeaderPanel } from './headerPanel'

/** The user's place and the stores around it. It is looked up for who comes for the first time. */
export const locationController = () =>
  storeMapController({ selectUserLocation: true, allowAddFavorites: true, selected: closeHeaderPanel })
