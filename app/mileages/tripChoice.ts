import { reactive, watch } from 'vue'
import { totalDistance, TripType, type LocationEntry, type Mileage } from '../../model/mileages'
import { roundTo } from '../../model/measures/numbers'
import { pagedList } from '../core/records/pagedList'
import { sortTrip } from './sortTrip'
import { tripFilter } from './tripFilter'
import { tripService } from './tripService'

/** The trips that can belong to a mileage. Its distance is that of the ticked ones. */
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

  /** The user has typed a distance, which replaces that of the trips. */
  let isTyped = false
  /** The distance added by the calculator. No device has recorded it, so ticking trips must not remove it. */
  let added = 0
  /** A mileage gets the date of its last trip, so that it counts for the right month. A date that the user picks in the form stays. */
  let proposedDate = mileage.locations?.length ? undefined : mileage.date
  function choose(ids: number[]) {
    mileage.locations = ids.map((stopLocationId) => ({ stopLocationId }))
    mileage.distance = roundTo(ofTrips() + added, 1)
    isTyped = false
    const last = trips().filter(isTicked).map(({ dateTime }) => dateTime).sort().at(-1)
    if (last && mileage.date === proposedDate) proposedDate = mileage.date = last
  }
  const tick = ({ id }: LocationEntry, on: boolean) => choose([...tickedIds().filter((other) => other !== id), ...on ? [id] : []])

  // Ticked trips that the new filter hides would still be billed, so they are removed. A typed distance stays.
  watch(filter, () => {
    if (!tickedIds().length) return
    const left = (mileage.distance ?? 0) - ofTrips()
    if (!isTyped && left >= 0) mileage.distance = roundTo(left, 1)
    mileage.locations = []
  })

  const ofBusiness = () => trips().filter((trip) => trip.typeId === TripType.Business && canTick(trip))
  return reactive({
    filter, list, isTicked, canTick, tick,
    typed() {
      isTyped = true
      added = 0
    },
    async sort(trip: LocationEntry, typeId: TripType) {
      const stored = sortTrip(trip, typeId)
      const on = typeId === TripType.Business
      if (on ? canTick(trip) && !isTicked(trip) : isTicked(trip)) tick(trip, on)
      await stored
    },
    canTickAll: () => ofBusiness().length > 0 || tickedIds().length > 0,
    /** Ticks all business trips, or none if all are ticked already. */
    tickAll() {
      const missing = ofBusiness().filter((trip) => !isTicked(trip))
      choose(missing.length ? [...tickedIds(), ...missing.map(({ id }) => id)] : [])
    },
    /** Adds a distance from the calculator. */
    add(distance: number) {
      added += distance
      mileage.distance = roundTo((mileage.distance ?? 0) + distance, 1)
    },
  })
}
export type TripChoice = Pick<ReturnType<typeof tripChoice>, 'isTicked' | 'canTick' | 'tick'>
