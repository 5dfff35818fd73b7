import { expect, test } from 'vitest'
import { distanceText, type DistanceOptions } from './distanceText'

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
])('%d km (in miles: %s, %o) show %s', (km, inMiles, options, text) => expect(distanceText(km, inMiles, options)).toBe(text))
