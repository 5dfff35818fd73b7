// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { leafletMap } from './leafletMap'

test('the map zooms to several points or to one, and stays without any', () => {
  const element = document.createElement('div')
  Object.defineProperties(element, { clientWidth: { value: 400 }, clientHeight: { value: 300 } })
  const onSettle = vi.fn()
  const map = leafletMap(element, { onPress() {}, onSettle })
  map.show({ lat: 45, lng: -75 }, 10)
  const zoomFor = (...points: { lat: number, lng: number }[]) => {
    map.fit(points)
    return onSettle.mock.lastCall![0].zoom
  }
  expect([zoomFor(), zoomFor({ lat: 45, lng: -75 }), zoomFor({ lat: 45, lng: -75 }, { lat: 46, lng: -75 })]).toEqual([10, 16, 7])
})
