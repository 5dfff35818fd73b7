import { reactive, watch } from 'vue'
import { totalDistance, TripType, type LocationEntry, type Mileage } from '../../model/mileages'
import { roundTo } from '../../model/measures/numbers'
import { pagedList } from '../core/records/pagedList'
import { sortTrip } from './sortTrip'
import { tripFilter } from './tripFilter'
import { tripService } from './tripService'

/** The trips that a mileage can be made of; those that are ticked make its distance. */
export function tripChoice(mileage: Mileage) {
  const filter = tripFilter()
  const list = pagedList<LocationEntry>('mileage-trips', tripService.getTrips, {
    size: 200, inDialog: true, filters: () => ({ mileageId: mileage.id, ...filter }),
  })
  const trips = () => (list.items ?? []).map((trip) => reactive(trip))
  const tickedIds = () => (mileage.locations ?? []).map(({ stopLocationId }) => stopLocationId)
  const isTicked = ({ id }: LocationEntry) => tickedIds().includes(id)
  const canTick = ({ distance, typeId, mileageId }: LocationEntry) =>
    !!distance && typeId !== TripType.Personal && (!mileageId || mileageId === mileage.id)
  const ofTrips = () => totalDistance(trips().filter(isTicked), mileage.distanceUnit!)

  /** Somebody has written another distance over that of the trips. */
  let isTyped = false
  function choose(ids: number[]) {
    mileage.locations = ids.map((stopLocationId) => ({ stopLocationId }))
    mileage.distance = ofTrips()
    isTyped = false
  }
  const tick = ({ id }: LocationEntry, on: boolean) => choose([...tickedIds().filter((other) => other !== id), ...on ? [id] : []])

  // Chosen trips that are out of sight would be billed unseen. What was typed stays.
  watch(filter, () => {
    if (!tickedIds().length) return
    const left = (mileage.distance ?? 0) - ofTrips()
    if (!isTyped && left >= 0) mileage.distance = roundTo(left, 1)
    mileage.locations = []
  })

  const ofBusiness = () => trips().filter((trip) => trip.typeId === TripType.Business && canTick(trip))
  return reactive({
    filter, list, isTicked, canTick, tick,
    typed: () => { isTyped = true },
    async sort(trip: LocationEntry, typeId: TripType) {
      const stored = sortTrip(trip, typeId)
      const on = typeId === TripType.Business
      if (on ? canTick(trip) && !isTicked(trip) : isTicked(trip)) tick(trip, on)
      await stored
    },
    canTickAll: () => ofBusiness().length > 0 || tickedIds().length > 0,
    /** All that were for the business, or none. */
    tickAll() {
      const missing = ofBusiness().filter((trip) => !isTicked(trip))
      choose(missing.length ? [...tickedIds(), ...missing.map(({ id }) => id)] : [])
    },
    /** Some way that no device has noted. */
    add(distance: number) { mileage.distance = roundTo((mileage.distance ?? 0) + distance, 1) },
  })
}
export type TripChoice = Pick<ReturnType<typeof tripChoice>, 'isTicked' | 'canTick' | 'tick'>
