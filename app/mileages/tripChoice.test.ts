import { effectScope, nextTick, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { TripType, type Mileage } from '../../model/mileages'
import { tripChoice } from './tripChoice'
import { tripService } from './tripService'

const trip = (id: number, distance: number, typeId: TripType, more = {}) =>
  ({ id, distance, typeId, distanceUnit: 'mi' as const, dateTime: '2026-03-02T08:00:00Z', ...more })
const business = TripType.Business

async function start(fields: Partial<Mileage> = {}) {
  const items = [
    trip(1, 12.34, business), trip(2, 0, TripType.Unknown), trip(3, 5.06, business), trip(4, 7, TripType.Personal),
    trip(5, 9, business, { mileageId: 8 }), trip(6, 2, TripType.Unknown),
  ]
  vi.spyOn(tripService, 'getTrips').mockResolvedValue({ all: { items, total: items.length } })
  vi.spyOn(tripService, 'updateTrip').mockResolvedValue(undefined)
  const mileage = reactive({ id: 7, distanceUnit: 'mi', locations: [], ...fields } as Mileage)
  const choice = effectScope().run(() => tripChoice(mileage))!
  await vi.waitFor(() => expect(choice.list.items).toHaveLength(6))
  return { mileage, choice, items, ids: () => mileage.locations!.map(({ stopLocationId }) => stopLocationId) }
}

test('the distance of a mileage is the sum of its ticked trips, in its own unit', async () => {
  const { mileage, choice, items, ids } = await start()
  choice.tickAll()
  expect([ids(), mileage.distance]).toEqual([[1, 3], 17.4])
  await choice.sort(items[2], TripType.Personal)
  await choice.sort(items[5], business)
  await choice.sort(items[4], TripType.Personal)
  expect([ids(), mileage.distance]).toEqual([[1, 6], 14.3])
  choice.tickAll()
  expect([ids(), mileage.distance]).toEqual([[], 0])
  // A calculated distance stays, whether it was added before the trips or after them.
  choice.add(10)
  choice.tick(items[0], true)
  expect(mileage.distance).toBe(22.3)
  const metric = await start({ distanceUnit: 'km' })
  metric.choice.tick(metric.items[0], true)
  expect(metric.mileage.distance).toBe(19.9)
})

test('a new mileage has the date of its last trip, unless the user picks another one', async () => {
  const { mileage, choice, items } = await start({ date: '2026-04-01T09:00:00Z' })
  items[2].dateTime = '2026-03-31T22:00:00Z'
  choice.tick(items[0], true)
  expect(mileage.date).toBe('2026-03-02T08:00:00Z')
  choice.tickAll()
  expect(mileage.date).toBe('2026-03-31T22:00:00Z')
  mileage.date = '2026-03-15T12:00:00Z'
  choice.tick(items[2], false)
  expect(mileage.date).toBe('2026-03-15T12:00:00Z')
})

test.each([
  ['their distance is subtracted', 17.4, undefined, 0],
  ['an added distance stays', 20.7, undefined, 3.3],
  ['a typed distance stays', 17.4, 30, 30],
  ['a stored distance that is less than their sum stays', 10, undefined, 10],
])('changing the period removes the ticked trips: %s', async (_, distance, typed, left) => {
  const { mileage, choice, ids } = await start({ distance, locations: [{ stopLocationId: 1 }, { stopLocationId: 3 }] })
  if (typed) {
    mileage.distance = typed
    choice.typed()
  }
  choice.filter.startDate = new Date(2025, 0, 1)
  await nextTick()
  expect([ids(), mileage.distance]).toEqual([[], left])
})
