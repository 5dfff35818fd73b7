/*
 * Checks how numbers are read from text, in English and in French. The functions look up
 * `language` at each call, so a test switches it between two rounds. The English results also need
 * a device whose locale writes 1.5 with a point, because a comma there counts like French.
 */
import { expect, test } from 'vitest'
import { language } from '../../core/texts/texts'
import { isDecimalKey, oneNumber, withPoint } from './decimalSign'

test('in French, a comma starts the decimals and a space separates thousands; in other languages, if they can mean nothing else', () => {
  const typed = ['1,5', '2,5 + 3', '1 234,56', '1\u00a0250', '1 250', '2 125/1000', '1,250', '$1,234.50', "5' 6"]
  language.value = 'en'
  // The normal space in "1 250" stays, as it may stand between two numbers, but the no-break space
  // goes.
  expect(typed.map(withPoint)).toEqual(['1.5', '2.5 + 3', '1234.56', '1250', '1 250', '2 125/1000', '1250', '$1234.50', "5' 6"])
  language.value = 'fr'
  expect(typed.map(withPoint)).toEqual(['1.5', '2.5 + 3', '1234.56', '1250', '1250', '2 125/1000', '1.250', '$1234.50', "5' 6"])
  expect(isDecimalKey(',')).toBe(true)
})

// Undefined stands for several numbers, null for none. The third value is only given where French
// differs: "1 250" is two numbers in English and 1250 in French. A euro sign after the number
// makes 1.250 mean 1250; before it, the value stays 1.25.
test.each<[string, number | null | undefined, (number | null)?]>([
  ['$1,234.50 USD', 1234.5], ['1.234,50', 1234.5], ['1.250.000', 1250000], ['1,250,000', 1250000], ['12,75', 12.75], ['0,125', 0.125], ['1000,255', 1000.255], ['12,34,567', 1234567], ['$12.50, tax included', 12.5], ['12,50,', 12.5], ['1.250,- €', 1250], ['1.250 €', 1250], ['€1.250', 1.25], ['0.125,', 0.125], ['1,250,75', 1250.75], ['1.2.3', 1.23], ['- $20', -20], ['none', null],
  ["5' 6\"", undefined], ["5'-6\"", undefined], ['5½', undefined], ['3x4', undefined], ['100/4', undefined], ['5 25', undefined],
  ['1 250', undefined, 1250], ['2\t100.50', undefined], ['12 500,75 $', 12500.75], ['1\u00a0250,75', 1250.75], ['1\u202f250.75', 1250.75], ["1'250.75", 1250.75],
  ['1,250.75', 1250.75], [' 1.250,75\n', 1250.75],
])('%s is the number %s', (text, inEnglish, inFrench = inEnglish) => {
  language.value = 'en'
  expect(oneNumber(text)).toBe(inEnglish)
  language.value = 'fr'
  expect(oneNumber(text)).toBe(inFrench)
})
