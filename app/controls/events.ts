import type { ItemProvider } from '../../model/itemProviderFilter'

declare module '../core/events' {
  interface Events {
    /** Another control turned to this source of items. */
    'item-provider/change': ItemProvider
    /** Looks for templates. */
    'search': { search: string }
    /** Opens the choice of the user's location. */
    'sel-location': void
  }
}
