/*
 * Checks that a field's text and its stored value in metres, square metres or pitch lead to each
 * other, and that textToLength also accepts formulas. The format decides both the unit of a bare
 * number and whether a pitch is scaled by twelve inches.
 */
import { expect, test } from 'vitest'
import { lengthToText, textToLength, type LengthFormat } from './lengthField'

const feet: LengthFormat = { unit: "'", category: 'length' }

// Both directions must agree despite rounding: 11' 7 3/16" is 3.5353625 m, stored as 3.53536, and
// still has to give the sixteenths back.
test.each<[string, LengthFormat, number]>([
  ['5\' 6"', feet, 1.6764],
  ['11\' 7 3/16"', feet, 3.53536],
  ["0'", feet, 0],
  ['66"', { ...feet, unit: '"' }, 1.6764],
  ['5.5', { ...feet, unit: 'ft' }, 1.6764],
  ['1.6764', { ...feet, unit: 'm' }, 1.6764],
  ['120', { unit: 'ft2', category: 'area' }, 11.14836],
  ['12"', { ...feet, ruleType: 'inches' }, 0.3048],
  ['6"', { ...feet, ruleType: 'pitch' }, 0.5],
])('%s in %o is stored as %d', (text, format, value) => {
  expect(lengthToText(value, format)).toBe(text)
  expect(textToLength(text, format)).toBe(value)
})

test('formulas can be typed into a field for lengths', () => {
  expect(textToLength("5' 6 1/2", feet)).toBe(1.6891)
  expect(["5'-6", '5’-6', "12'-6'", '2 yards', '2 verges'].map((text) => textToLength(text, feet))).toEqual([1.6764, 1.6764, 1.8288, 1.8288, 1.8288])
  // A foot unit after the second number makes the hyphen a minus: 12'-6 pi is 6 feet, but 12'-6 po
  // is 12' 6".
  expect(["12'-6.5'", "12'-6 ft", "12'-6 pi", "12'-6 po", "12'-6 1/2"].map((text) => textToLength(text, feet))).toEqual([1.6764, 1.8288, 1.8288, 3.81, 3.8227])
  const area: LengthFormat = { unit: 'ft2', category: 'area' }
  expect(["10' * 12'", '10 by 12', '200-10x8'].map((text) => textToLength(text, area))).toEqual([11.14836, 11.14836, 11.14836])
  expect(['10 6 x 12', "10'-6 x 12", '14 yd x 1 yd'].map((text) => textToLength(text, area))).toEqual([11.70578, 11.70578, 11.70578])
  // In 5 1/2-1/4 the 2 follows a slash, so the hyphen subtracts and leaves 5.25 inches, or 0.13335
  // m.
  expect(['8-1/4"', '8 1/4"', "8' 3-1/2", "8' - 1/2", '5 1/2-1/4', '2.5-1/4'].map((text) => textToLength(text, feet)))
    .toEqual([0.20955, 0.20955, 2.5273, 2.4257, 0.13335, 0.75565])
  expect(['9', '9/12', '9:12', '8 1/2 / 12'].map((text) => textToLength(text, { ...feet, ruleType: 'pitch' }))).toEqual([0.75, 0.75, 0.75, 0.70833])
})
