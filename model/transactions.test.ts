/*
 * Covers the way from an amount paid to the one before taxes and back, and the price of an expense
 * on an invoice.
 */
import { expect, test } from 'vitest'
import { beforeTaxesOf, billedAmount, expenseTaxes } from './transactions'

/**
 * The disabled tax of 50 percent comes first in each list to show that it changes nothing.
 */
const details = (...rates: number[]) => [{ enable: false, rate: 50 }, ...rates.map((rate) => ({ enable: true, rate, value: 0 }))]

// Rounding can make the way back inexact: 86.98 + 4.35 + 8.68 is 100.01, not 100. That is why the
// last check runs only for a base of 100.
test.each([
  [114.98, [5, 9.975], 100, [5, 9.98]],
  [100, [5, 9.975], 86.98, [4.35, 8.68]],
  [113, [13], 100, [13]],
  [80, [], 80, []],
])('of %d paid with taxes of %j percent, %d is the amount before taxes', (paid, rates, base, values) => {
  const tax = { details: details(...rates) }
  expect(expenseTaxes(tax).calcReverse(paid)).toBe(base)
  expect(tax.details.slice(1).map((detail) => ('value' in detail ? detail.value : undefined))).toEqual(values)
  if (base === 100) expect(expenseTaxes(tax).calc(100)).toBe(paid)
})

test('a typed amount before taxes stays until the amount paid changes', () => {
  // 60.08 + 3.00 + 5.99 is 69.07, so the typed amount stays, although calculating back would give
  // 60.07.
  const tax = { details: details(5, 9.975) }
  expect([69.07, 114.98].map((value) => beforeTaxesOf({ tax, value, beforeTaxes: 60.08 }))).toEqual([60.08, 100])
})

// A match by name or rate takes off the 9 of the receipt, even if the invoice now charges 14
// percent.
test.each([
  ['both', [['CGST', 9], ['SGST', 9]], 100],
  ['one of two with the same rate', [['SGST', 9]], 109],
  ['one that was renamed', [['SGST 24AAACC1206D1ZM', 9]], 109],
  ['one with a new rate', [['CGST', 14]], 109],
  ['another one', [['VAT', 20]], 118],
  ['none', [], 118],
] as const)('a receipt of 100 and 18 taxes costs without those that the invoice adds: %s', (_, added, price) => {
  const tax = { details: [{ enable: true, name: 'CGST', rate: 9, value: 9 }, { enable: true, name: 'SGST', rate: 9, value: 9 }] }
  expect(billedAmount({ value: 118, tax }, { details: added.map(([name, rate]) => ({ enable: true, name, rate })) })).toBe(price)
})
