/*
 * Checks unit conversion together with the texts for feet and inches, which rest on the same
 * rounded values. It also covers how units are looked up, by first letters within a category, and
 * how a category and unit are joined into one stored text.
 */
import { expect, test } from 'vitest'
import { footToMeter, squareMeterToSquareFoot, squareMeterToSquareInch } from './conversions'
import { formatMeterToFootInch, formatMeterToInch, meterToFootInchFractionError, simplifyFraction } from './lengthText'
import { converterContains, convertFromTo, unitDuo } from './units'
import { convertUnitSystem } from './unitSystem'

// Below two feet the first format stays in inches, so 0.3048 m is 12" but 0.6096 m is 2'. Anything
// under an eighth is cut off: 0.001 m gives 0".
test.each([
  [0, '0"', '0"'],
  [0.001, '0"', '0"'],
  [0.003175, '1/8"', '1/8"'],
  [0.3048, '12"', '12"'],
  [0.5, '19 5/8"', '19 5/8"'],
  [0.6096, "2'", '24"'],
  [0.62, "2' 3/8\"", '24 3/8"'],
  [1, "3' 3 1/4\"", '39 1/4"'],
  [1.5, "4' 11\"", '59"'],
  [10, "32' 9 5/8\"", '393 5/8"'],
  [-0.4, '-15 3/4"', '-15 3/4"'],
  [-1, "-3' 3 1/4\"", '-39 1/4"'],
])('%d m is shown as %s or %s', (meters, feetAndInches, inches) => {
  expect(formatMeterToFootInch(meters)).toBe(feetAndInches)
  expect(formatMeterToInch(meters)).toBe(inches)
})

test('fractions are rounded down, and the remainder is returned', () => {
  expect([0.75, 0.5, 0.99].map((part) => simplifyFraction(part, 8))).toEqual(['3/4', '1/2', '7/8'])
  expect(simplifyFraction(0.0625, 128)).toBe('1/16')
  expect(meterToFootInchFractionError(1)).toBe(15 / 128)
  // The remainder is taken from the absolute length: 3.9375 - 3.875 = 1/16.
  expect(meterToFootInchFractionError(-0.1)).toBe(1 / 16)
})

// The category settles what a letter means: m is a minute only under time, where it gives 60
// seconds.
test.each([
  [5, 'ft', 'ft', 'length', 5],
  [5, 'ft', 'm', 'length', 1.524],
  [1, 'm', 'ft', 'length', 3.2805989583333335],
  [1, 'm', 's', null, 1],
  [1, 'm', 's', 'time', 60],
  [1, 'l', 'g', 'weight', 453.592],
  [3, 'sack', 'g', 'weight', 3],
])('converts %d %s to %s (%s): %d', (value, from, to, category, expected) => {
  expect(convertFromTo(value, from, to, category)).toBe(expected)
})

test('imperial values are rounded to 1/128 inch', () => {
  // Square feet move in steps of 1/1536, so this is 16533/1536.
  expect(squareMeterToSquareFoot(1)).toBe(10.763671875)
  expect(squareMeterToSquareInch(1)).toBe(1550)
  expect(footToMeter(1 / 3)).toBe(0.1016)
})

test('finds units by their first letters, by unit system and by their stored text', () => {
  expect(converterContains('k')?.unit).toBe('km')
  expect(converterContains('z')).toBeNull()
  expect(converterContains('l', 'weight')?.from(1)).toBe(453.592)
  expect(convertUnitSystem('km', 'length', 'imperial')).toBe('mi')
  expect(convertUnitSystem('ft', 'length', 'imperial')).toBe('ft')
  expect(unitDuo.parse('time-h')).toEqual({ unitCategory: 'time', unit: 'h' })
  expect(unitDuo.parse('hours')).toEqual({ unitCategory: null, unit: null })
  // Without a unit, build returns null and no half-finished text.
  expect([unitDuo.build('time', 'h'), unitDuo.build('time', null)]).toEqual(['time-h', null])
})
