import { expect, test } from 'vitest'
import { follow, type Movement } from './trips'

/** Takes positions as minutes and kilometres north. Returns the stays and trips, with their minutes and kilometres. */
function drive(...fixes: [minute: number, km: number][]) {
  const all: Movement[] = []
  for (const [minute, km] of fixes) {
    const next = follow(all.pop(), { time: minute * 60_000, latitude: km / 111.2, longitude: 0 })
    all.push(...next)
  }
  return all.map((one) => (one.kind === 'stay'
    ? ['stay', one.time / 60_000, one.last / 60_000]
    : ['trip', one.start / 60_000, one.last.time / 60_000, Math.round(one.miles * 16.09344) / 10]))
}

test.each([
  ['five minutes within 200 m are a stay', [[0, 0], [10, 0.1], [12, 5], [14, 10], [16, 10.1], [20, 10.1], [30, 10]],
    [['stay', 0, 10], ['trip', 10, 14, 10], ['stay', 14, 30]]],
  ['a short stop, such as at a red light, belongs to the trip', [[0, 0], [2, 5], [5, 5.1], [8, 9]], [['stay', 0, 0], ['trip', 0, 8, 9]]],
  ['half an hour without positions is a stay', [[0, 0], [5, 5], [60, 20], [65, 20]],
    [['stay', 0, 0], ['trip', 0, 5, 5], ['stay', 5, 60], ['trip', 60, 60, 15], ['stay', 60, 65]]],
] as [string, [number, number][], unknown[][]][])('finds trips and stays: %s', (_, fixes, expected) => {
  expect(drive(...fixes)).toEqual(expected)
})
