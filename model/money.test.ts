import { expect, test } from 'vitest'
import { findCurrency } from './currencies'
import { floatToMoney, moneyParts, roundMoney, type Amount, type MoneyOptions } from './money'
import { statesAndProvinces } from './places/regions'

test.each<[string, Amount, MoneyOptions | undefined, string]>([
  ['USD', 1234.5, undefined, '$1,234.50'],
  ['USD', '1234567.891', undefined, '$1,234,567.89'],
  ['USD', -1234.5, undefined, '$-1,234.50'],
  ['USD', 0.005, undefined, '$0.01'],
  ['USD', 1.005, undefined, '$1.01'],
  ['USD', -0.004, undefined, '$0.00'],
  ['USD', null, undefined, '$0.00'],
  ['USD', null, { emptyIfNull: true }, ''],
  ['USD', 0, { emptyIfNull: true }, '$0.00'],
  ['USD', 2.5, { decimals: 4 }, '$2.5000'],
  ['USD', 2.5, { decimals: 0 }, '$2.50'],
  ['USD', '-.--', undefined, '$-.--'],
  ['EUR', 1234.5, undefined, '1,234.50€'],
])('formats %s %s (%o) as %s', (code, amount, options, text) => {
  expect(floatToMoney(amount, findCurrency(code), options)).toBe(text)
})

test('an amount is split into whole units, and the text before and after them', () => {
  expect(moneyParts(12_480.5, findCurrency('USD'))).toEqual({ before: '$', whole: '12,480', after: '.50' })
  expect(moneyParts(12_480.5, findCurrency('CAD'))).toEqual({ before: '', whole: '12,480', after: '.50$' })
})

test('amounts are rounded to the cent', () => {
  expect([2.675, 1.005, -2.5, -1.005].map(roundMoney)).toEqual([2.68, 1.01, -2.5, -1])
})

test('the chosen currency takes precedence over that of the country', () => {
  expect([findCurrency('GBP', 'us'), findCurrency('XYZ', 'canada'), findCurrency(null, 'mars')].map((one) => one.code)).toEqual(['GBP', 'CAD', 'USD'])
})

test('there are 57 states and territories, and 13 provinces', () => {
  const codes = (country: string) => statesAndProvinces.filter((one) => one.country === country).length
  expect([codes('US'), codes('CA')]).toEqual([57, 13])
  expect(statesAndProvinces.find((one) => one.short === 'NL')?.alt).toEqual(['Newfoundland', 'Labrador'])
})
