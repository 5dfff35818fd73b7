import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Store } from '../../../model/places/place'
import { authPersistence } from '../../core/device/authPersistence'
import { http } from '../../core/http/http'
import { userService } from '../../core/user/userService'
import { storeMapController, type StoreMapOptions } from './storeMapController'

vi.useFakeTimers()
const ottawa = { locationName: 'Ottawa, Ontario', latitude: 45.4, longitude: -75.7, country: 'canada', preferredStoreId: 3 }
const get = vi.spyOn(http, 'get')
const put = vi.spyOn(http, 'put')

beforeEach(() => {
  authPersistence.forgetMemory()
  get.mockReset().mockResolvedValue(ottawa)
  put.mockReset().mockImplementation(async (_, place) => ({ ...place as object, country: 'canada', preferredStoreId: 4 }))
})

async function start(options: StoreMapOptions = {}) {
  const base = effectScope().run(() => storeMapController(options))!
  await vi.advanceTimersByTimeAsync(0)
  return base
}

test('users without a location get the default one of the server, and keep the one that they choose', async () => {
  const selected = vi.fn()
  const base = await start({ selected })
  expect(base.location).toEqual({ lat: 45.4, lng: -75.7, locationName: 'Ottawa, Ontario', country: 'canada' })
  expect(userService.getSelectedLocation()).toBe(false)

  await base.selectLocation({ lat: 43.6, lng: -79.4, locationName: 'Toronto, Ontario', country: 'Canada' })
  expect(put).toHaveBeenLastCalledWith('geolocation',
    { preferredStoreId: null, latitude: 43.6, longitude: -79.4, locationName: 'Toronto, Ontario', country: 'Canada' })
  expect([base.location?.locationName, userService.getPreferredStoreId(), put.mock.calls.length]).toEqual(['Toronto, Ontario', 4, 2])
  expect(userService.getSelectedLocation()).toBe(true)
  expect(selected).toHaveBeenCalledOnce()

  await start()
  expect([get.mock.calls.length, put.mock.calls.length]).toEqual([1, 2])
})

test('stores are loaded for the last region of a moving map, and old ones dropped if there are too many', async () => {
  const base = await start()
  const region = (lat: number, zoom = 10) => ({ northEast: { lat: lat + 1, lng: 1 }, southWest: { lat, lng: 0 }, zoom })
  async function see(from: number, count: number) {
    get.mockResolvedValue(Array.from({ length: count }, (_, i) => ({ id: from + i }) as Store))
    base.loadStores(region(from))
    await vi.advanceTimersByTimeAsync(500)
    return base.stores.length
  }
  get.mockClear()
  base.loadStores(region(1))
  base.loadStores(region(2))
  expect(await see(3, 60)).toBe(60)
  expect(get.mock.calls).toEqual([['store', { lat0: 4, lng0: 1, lat1: 3, lng1: 0 }]])
  expect([await see(33, 71), await see(200, 5)]).toEqual([101, 5])

  get.mockClear()
  base.loadStores(region(1, 8))
  await vi.advanceTimersByTimeAsync(500)
  expect(get).not.toHaveBeenCalled()
})
