import { inUnit } from '../../model/mileages'
import { addressObjectToString, type Address } from '../../model/places/address'
import { distanceMiles, type Position } from '../../model/places/distance'
import { placeService } from '../controls/maps/placeService'
import { settings } from '../core/settings'

export interface Drive {
  km: number
  /** Known by road alone. */
  durationSec?: number
  /** As the crow flies and a third more. */
  isRough?: boolean
}

async function positionOf(place: Address): Promise<Position | undefined> {
  const known = place.latitude && place.longitude ? place : (await placeService.searchAddressLocations(addressObjectToString(place)))[0]
  return known?.latitude && known.longitude ? { latitude: known.latitude, longitude: known.longitude } : undefined
}

/** How far it is by car; nothing where an address is unknown or no road leads there. */
export async function drivingDistance(from: Address, to: Address): Promise<Drive | undefined> {
  const [start, end] = await Promise.all([from, to].map(positionOf))
  if (!start || !end) return undefined
  if (!settings.routeServer) return { km: inUnit(distanceMiles(start, end), 'mi', 'km') * 4 / 3, isRough: true }
  const points = [start, end].map(({ latitude, longitude }) => `${longitude},${latitude}`).join(';')
  const answer = await fetch(`${settings.routeServer}/route/v1/driving/${points}?overview=false`)
  const { routes: [route] = [] } = await answer.json() as { routes?: { distance: number, duration: number }[] }
  return route && { km: route.distance / 1000, durationSec: route.duration }
}
