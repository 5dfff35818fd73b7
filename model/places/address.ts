/** A postal address, as clients, properties, businesses and forms hold it. */
export interface Address {
  addressLine1?: string | null
  addressLine2?: string | null
  city?: string | null
  state?: string | null
  zipCode?: string | null
  country?: string | null
  /** Known when the address was chosen from the suggestions of the map. */
  latitude?: number | null
  longitude?: number | null
}

/** Returns the address for a map search, encoded for a link: 12%20Main%20St+Springfield */
export function addressToUrl(address?: Address | null) {
  if (!address) return null
  const { addressLine1, addressLine2, city, state } = address
  return [addressLine1, addressLine2, city, state].filter(Boolean).map((part) => encodeURIComponent(part!)).join('+') || null
}

/** Returns the address in one line: 123 Main Street, Springfield, IL, 62701 */
export const addressObjectToString = ({ address, addressLine1, city, state, zipCode }: Address & { address?: string }) =>
  [address || addressLine1 || '', ...[city, state, zipCode].filter(Boolean)].join(', ')
