/*
 * Checks the formatting of measured quantities, roof slopes, paint volumes and distances. The
 * cases sit mainly where rounding or a missing value changes the outcome.
 */
import { expect, test } from 'vitest'
import { distanceText, gallonsAndQuarts, asMeasured, roofPitch, type DistanceOptions } from './measures'

// Feet and inches are expected as text, the others as numbers. The 2 sacks come back unchanged.
test.each([
  [1, 'length', 'ft', "3' 3 1/4\""], [1, 'length', 'in', '39 1/4"'], [1, 'length', 'km', 0.001],
  [1, 'area', 'ft2', 10.763671875], [3600, 'time', 'h', 1], [2, 'weight', 'sack', 2],
])('%d of %s in %s is %s', (value, category, unit, expected) => expect(asMeasured(value, category, unit)).toBe(expected))

test('the slope of a roof is shown as its rise on a run of twelve', () => {
  expect([0.5, 0.3333, 0.7083, 0, null].map(roofPitch)).toEqual(['6 / 12', '4 / 12', '8.5 / 12', '', ''])
})

test('paint is measured in gallons and quarts', () => {
  // Rounding to quarts comes before the split, so 2.9 gallons are 12 quarts and give 3 gallons,
  // not 2 gallons and 4 quarts.
  expect([2.9, 2.5, 0.25].map(gallonsAndQuarts)).toEqual([{ gallons: 3, quarts: 0 }, { gallons: 2, quarts: 2 }, { gallons: 0, quarts: 1 }])
})

// Distances are rounded to whole numbers before the nearest step is sought: 12.5 counts as 13 and
// gives 15.
test.each<[number, boolean, DistanceOptions, string]>([
  [12, true, { round: true }, '5'],
  [0, false, { round: true }, '1'],
  [3.4, false, { round: true }, '2'],
  [12.5, false, { round: true }, '15'],
  [3750, false, { round: true }, '2500'],
  [3800, false, { round: true }, '+5000'],
  [3.456, false, { round2Digits: true }, '3.5'],
  [10, true, {}, '6.21371'],
  [12.3, true, {}, '7.642863'],
])('%d km (in miles: %s, %o) is shown as %s', (km, inMiles, options, text) => expect(distanceText(km, inMiles, options)).toBe(text))
