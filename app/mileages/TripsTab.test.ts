// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { TripType } from '../../model/mileages'
import type { ListQuery } from '../core/records/pagedList'
import TripsTab from './TripsTab.vue'
import { tripService } from './tripService'

vi.useFakeTimers()

test('the list of trips is refreshed regularly, but not if it is very long', async () => {
  vi.spyOn(tripService, 'getDevices').mockResolvedValue({ items: [] })
  const getTrips = vi.spyOn(tripService, 'getTrips').mockImplementation(async (query) => {
    const { skip, take } = query as ListQuery
    const items = Array.from({ length: Math.min(take, 1000) }, (_, i) => ({ id: skip + i, dateTime: '2026-03-02T08:00:00Z', typeId: TripType.Unknown }))
    return { all: { items, total: 5000 } }
  })
  const page = document.createElement('div')
  createApp(() => h(TripsTab, { search: '' })).mount(page)
  await vi.advanceTimersByTimeAsync(31_000)
  expect(getTrips).toHaveBeenCalledTimes(2)
  for (let pages = 1; pages < 6; pages++) {
    [...page.querySelectorAll('button')].at(-1)!.click()
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(getTrips).toHaveBeenLastCalledWith(expect.objectContaining({ skip: 1000, take: 200 }))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(getTrips).toHaveBeenCalledTimes(7)
})
