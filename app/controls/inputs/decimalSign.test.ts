import { expect, test } from 'vitest'
import { language } from '../../core/texts/texts'
import { isDecimalKey, withPoint } from './decimalSign'

test('a comma parts the decimals in French, and wherever it can part nothing else', () => {
  const typed = ['1,5', '2,5 + 3', '1 234,56', '1,250', '$1,234.50', "5' 6"]
  language.value = 'en'
  expect(typed.map(withPoint)).toEqual(['1.5', '2.5 + 3', '1 234.56', '1,250', '$1,234.50', "5' 6"])
  language.value = 'fr'
  expect(typed.map(withPoint)).toEqual(['1.5', '2.5 + 3', '1 234.56', '1.250', '$1,234.50', "5' 6"])
  expect(isDecimalKey(',')).toBe(true)
})
