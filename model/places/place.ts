/** One part of an address by its kind: street_number, route, locality, administrative_area_level_1, postal_code, country. */
interface AddressComponent { types: string[], longName: string, shortName: string }

/** A result of a search for places. */
export interface Place {
  /** 123 Main Street, Springfield, IL, USA */
  description: string
  /** The parts of the description: 123 / Main Street / Springfield / IL / USA */
  terms: { value: string }[]
  components: AddressComponent[]
  latitude: number
  longitude: number
}

/** A street address with its position, when that is known. */
export interface AddressLocation {
  /** Number and street: 123, Main Street */
  address: string
  city: string
  /** Short: IL */
  state: string
  zipCode: string
  latitude: number | null
  longitude: number | null
  /** The position is only that of the town or zip code. */
  isRough?: boolean
}

/** A shop where contractors buy, or a business of the directory, which has a page. */
export interface Store {
  id: number
  name: string
  /** The store's chain, or the number of the business in the directory. */
  bannerId: number
  banner: string
  addressLine1?: string
  city?: string | null
  state?: string | null
  zipCode?: string
  latitude: number
  longitude: number
  logoId?: string | number | null
  showroomId?: number
}
