import { expect, test } from 'vitest'
import { toAmount, toCents } from '../../../model/cents'
import { recomputeTotals } from '../../../model/documents/recomputeTotals'
import { totalRows } from './totalRows'

test.each([
  ['of a line', 200, 0],
  ['of a credit', 0, -50],
  ['of both, the credit being larger', 20, -50],
])('what stands under the lines comes to the total, with a discount %s', (_, sold, returned) => {
  const details = [{ name: 'HST', rate: 13, enable: true }]
  const own = (customPrice: number) => ({ productId: 1, customQuantity: 1, customPrice, tax: { discount: 10, details } })
  const items = [{ productId: 1, customQuantity: 1, customPrice: 100 }, own(sold), own(returned)]
  const totals = recomputeTotals({ items, tax: { details } })
  for (const place of [{}, { readOnly: true, printPreview: true }]) {
    const rows = totalRows(totals, { tax: { details }, ...place })
    const parts = rows.filter(({ isSum }) => !isSum).map(({ amount, sign }) => toCents(amount) * (sign === '−' ? -1 : 1))
    expect(toAmount(parts.reduce((before, next) => before + next, 0))).toBe(totals.estimatedCostWithTax)
  }
})
