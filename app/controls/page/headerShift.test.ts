/*
 * Feeds successive scroll offsets to one headerShift function, whose remembered anchor makes each
 * expected shift depend on the offsets before it.
 */
import { expect, test } from 'vitest'
import { headerShift } from './headerShift'

test('the header scrolls out of view with the page, and returns as soon as the user scrolls up', () => {
  const shift = headerShift()
  const way = [[0, 0], [30, -30], [1000, -1000], [990, -50], [970, -30], [920, 0], [800, 0], [810, 0], [830, -20], [0, 0]]
  expect(way.map(([offset]) => [offset, shift(offset, 50)])).toEqual(way)
})
