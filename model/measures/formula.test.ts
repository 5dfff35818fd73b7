/*
 * Checks the path from typed characters to a formula text, and from there to a number, a displayed
 * formula and a formatted result. Most texts go through append first, so evaluate gets what a
 * user's typing would leave behind and not the raw string. The context of unit and category
 * travels along, because it decides which letters append accepts and how parse fills in missing
 * units. The last tests cover the keys for lengths and the history of calculations.
 */
import { expect, test } from 'vitest'
import { calcHistory } from './calcHistory'
import { conversions, resultText } from './calcResult'
import { appendFraction, appendUnit, getValueSplit } from './footInch'
import { evaluate, plainUnit, type FormulaUnit } from './formula'
import { append, display } from './formulaText'

const numeric = {}
/**
 * The underscore is needed because `in` is a reserved word. Without a category, categoryOf falls
 * back to the one that converter finds for the unit.
 */
const in_ = (unit: string, category?: string): FormulaUnit => ({ unit, category })
/** Types a text character by character. */
const typed = (text: string, context: FormulaUnit) => append('', text, context)

// 1.5e3 gives 4.5 because an exponent needs a sign: the 3 becomes a second part without an
// operator and is added to 1.5. In feet, 3/4 is three quarters of an inch, 0.75 / 12 = 0.0625. A
// length of several parts is rounded to five decimals before it is multiplied, so 5' 6 1/2 * 2 is
// 5.54167 * 2 = 11.08334, not 11.08333.
test.each([
  // Operators and their order
  ['2+3*4', 'm', 14],
  ['10-2-3', 'm', 5],
  ['10/4/2', 'm', 1.25],
  ['8/2*4', 'm', 16],
  ['6÷2*3', 'm', 9],
  ['-5+1,234', 'm', 1229],
  ['1.5e+3', 'm', 1500],
  ['1.5e3', 'm', 4.5],
  ['5+', 'm', 5],
  ['5/0', 'm', Infinity],
  // Feet, inches and fractions
  ["5' 6", 'ft', 5.5],
  ["5'6\"", 'ft', 5.5],
  ['5ft 6', 'ft', 5.5],
  ["5'-6\"", 'ft', 5.5],
  ['5 6 1/2 + 1', 'ft', 6.54167],
  ['5 6 1/2"', 'ft', 5.54167],
  ["5'-6 1/2\"", 'ft', 5.54167],
  ["5' - 6\"", 'ft', 4.5],
  ["5'-6'", 'ft', -1],
  ["5' 6 1/2", 'ft', 5.54167],
  ["5' 6 1/2", 'm', 1.6891],
  ["5' 1/2", 'in', 60.5],
  ['3 1/2', 'in', 3.5],
  ['3 1/2', 'ft', 0.29167],
  ["2 1/2'", 'ft', 2.5],
  ['3/4', 'ft', 0.0625],
  ['24/2', 'ft', 1],
  ['3/4', 'm', 0.75],
  ['2 3', 'm', 3.0508],
  // Feet, inches and fractions make up one length
  ['3 1/2 * 2', 'in', 7],
  ["5' 6 + 1 * 2", 'ft', 7.5],
  ["5' 6 1/2 * 2", 'ft', 11.08334],
  ["5' 6\" / 2", 'ft', 2.75],
  ["5' 6/2", 'ft', 2.75],
  // Other ways to write feet and inches
  ["5' 6''", 'ft', 5.5],
  ['5´ 6½”', 'ft', 5.54167],
  ['5 pi 6 po', 'ft', 5.5],
  ['5 pieds 6 pouces', 'ft', 5.5],
  ['5 pies 6 pulgadas', 'ft', 5.5],
  // Metres and centimetres
  ['3m20', 'm', 3.2],
  ['2 m 05 * 2', 'm', 4.1],
  ['3m20 * 2m', 'm2', 6.4],
  // Numbers without a unit take the one of a neighbour
  ['1m', 'ft', 3.2806],
  ['12 in', 'ft', 1],
  ['5 + 3ft', 'm', 2.4384],
  ['5 + 3ft', 'ft', 8],
  ['2*3 + 4ft', 'm', 3.048],
  ["2*10'", 'm', 6.096],
  ['3*10cm', 'm', 0.3],
  ['6/2*3ft', 'm', 2.7432],
  ['1/2*4ft', 'm', 0.6096],
  ['3/4ft', 'm', 0.2286],
  // Areas and volumes of lengths
  ["10'*12'", 'ft2', 120],
  ["10*12'", 'ft2', 120],
  ["10'*12'*2", 'ft2', 240],
  ["12'*8'*1.1", 'ft2', 105.6],
  ['1000*1"*1"', 'ft2', 6.94444],
  ['24"*36"', 'in2', 864],
  ['25" 1/2*8\'', 'ft2', 17],
  ["10'*12' + 5ft2", 'ft2', 125],
  ['3m*4m*50cm', 'm3', 6],
])('calculates %s in %s as %d', (text, unit, value) => {
  expect(evaluate(typed(text, in_(unit)), in_(unit))).toBe(value)
})

test('a unit has the meaning of its category, and mixed numbers are inches only for lengths', () => {
  expect(['10 oz', '10 ounces'].map((text) => evaluate(typed(text, in_('l', 'volume')), in_('l', 'volume')))).toEqual([0.29574, 0.29574])
  // In a weight, l and lb lead to the same converter, so the 2 comes back unchanged.
  expect(evaluate(typed('2 l', in_('lb', 'weight')), in_('lb', 'weight'))).toBe(2)
  expect(evaluate(typed('2 1/2', in_('lb', 'weight')), in_('lb', 'weight'))).toBe(2.5)
  // After h, fillIn gives the 30 the unit m, which means minutes in this category: 2 + 30/60 =
  // 2.5.
  expect(evaluate(typed('2h30', in_('h', 'time')), in_('h', 'time'))).toBe(2.5)
  expect(evaluate(typed('3 1/2', numeric), numeric)).toBe(3.5)
})

// The unit comes from the text alone. In 9' / 7 1/2" the divisor is in inches, so the result is
// 108 / 7.5 = 14.4. Metres don't make plainUnit choose feet, so 3m + 50cm stays in the base unit
// as 3.5.
test.each([
  ['3 1/2 * 2', '7'],
  ["5' 6\" + 2", '7\' 6"'],
  ["5' 6 * 2", "11'"],
  ["10*12'", "120'"],
  ["10'*12'", '120'],
  ["10' 6 * 12ft * 2 in", '21'],
  ['9\' / 7 1/2"', '14.4'],
  ['3m + 50cm', '3.5'],
  ['2 yd', "6'"],
  ['5/0', ''],
])('without a unit, %s gives %s', (text, result) => {
  expect(resultText(text, plainUnit(text))).toBe(result)
})

// A digit right after cm is dropped, since cm6 is no unit, but after a space it starts a new
// number. In 5+ -2 the minus replaces the plus together with the space behind it. The point of ft.
// goes once a character other than a digit follows, so the one at the very end stays.
test.each([
  ['5++', '5+'], ['5+ -2', '5-2'], ['*5', '5'], ['-5', '-5'], ['1.2.3', '1.23'], ['5cm6', '5cm'], ['5cm  6', '5cm 6'],
  ['5n', '5'], ['10 oz', '10 oz'], ['5’6”', "5'6\""], ['<b>2</b>', '2/'], ['$1,234.50', '1,234.50'], ['5 ft. - 6 in.', '5 ft - 6 in.'],
])('after typing %s, the formula is %s', (keys, text) => {
  expect(typed(keys, numeric)).toBe(text)
})

test('a formula is shown with commas in numbers and with missing inch marks', () => {
  expect(display('1234.50+5.', in_('m'))).toBe('1,234.50+5')
  expect(display('3 1/2', in_('m'))).toBe('3"\u00a01/2')
  // After feet, both the 6 and the fraction get a mark. Only the first space becomes a
  // non-breaking one, because replace with a string changes a single match.
  expect(display("5' 6 1/2", in_('ft'))).toBe('5\'\u00a06" 1/2"')
})

test('a result has the same form as a typed formula', () => {
  expect(resultText("5' 6 1/2", in_('ft', 'length'))).toBe('5\' 6 1/2"')
  expect(resultText('1/16"+5\'', in_('ft', 'length'))).toBe('5\' 1/16"')
  // 1 m is 39.3672 inches, and the fraction is cut down to eighths: 0.3672 holds two of them,
  // hence 1/4.
  expect(resultText('1m', in_('in', 'length'))).toBe('39 1/4"')
})

test('the panel shows a value in other units', () => {
  const panel = (value: number, unit: string, category: string) =>
    conversions(value, { unit, category }).map(({ amount, rest }) => amount + (rest ?? ''))
  // The text after the plus is the part of an inch that the eighths cut off: 47/128 - 32/128 =
  // 15/128.
  expect(panel(1, 'm', 'length')).toEqual(['1', '3\' 3 1/4"+15/128', '39 1/4"', '3.2806', '39.3672', '0.001', '0.0006'])
  expect(panel(10, 'y2', 'area')).toEqual(['8.36', '90', '0.002', '10'])
  expect(panel(10, 'oz', 'volume').slice(3)).toEqual(['0.296', '0.078', '10'])
  expect(panel(2, 'lb', 'weight')).toEqual(['0.9', '2', '0.001'])
})

test('the keys for feet, inches and fractions complete the last number', () => {
  // The last number includes its feet, so the split falls after the operator and not at the space.
  expect(getValueSplit("2*5' 6")).toEqual(['2*', "5' 6"])
  expect(['5', '5"', "5' 6"].map((length) => appendUnit(length, "'"))).toEqual(["5' ", "5' ", "5' 6 "])
  expect(['5', "5' ", "5' 6"].map((length) => appendUnit(length, '"'))).toEqual(['5"', '5"', '5\' 6"'])
  expect(['', '3', '3"', '3" 1'].map(appendFraction)).toEqual(['1', '3/', '3" ', '3" 1/'])
})

test('the history keeps the latest 15 calculations, without repeating the last one', () => {
  // Twenty entries exceed the limit of 15, so push has to drop some on the way.
  const history = Array.from({ length: 20 }, (_, i) => `${i} = ${i}`).reduce(calcHistory.push, [])
  expect(calcHistory.push(history, '19 = 19')).toHaveLength(15)
  expect(calcHistory.deserialize(calcHistory.serialize(history))).toEqual(history)
  expect(calcHistory.deserialize('')).toEqual([])
})
