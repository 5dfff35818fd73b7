import { expect, test } from 'vitest'
import { expenseTaxes } from './transactions'

const details = (...rates: number[]) => [{ enable: false, rate: 50 }, ...rates.map((rate) => ({ enable: true, rate, value: 0 }))]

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
