import { expect, test } from 'vitest'
import { toAmount, toCents } from '../../../model/cents'
import { PaymentScheduleType } from '../../../model/documents/paymentSchedule'
import { recomputeTotals } from '../../../model/documents/recomputeTotals'
import type { ShoppingItem } from '../../../model/documents/shoppingItem'
import { totalRows } from './totalRows'

test.each([
  ['of a line', 200, 0],
  ['of a credit', 0, -50],
  ['of both, the credit being larger', 20, -50],
])('the rows below the lines add up to the total, with a discount %s', (_, sold, returned) => {
  const details = [{ name: 'HST', rate: 13, enable: true }]
  const own = (customPrice: number) => ({ productId: 1, customQuantity: 1, customPrice, tax: { discount: 10, details } })
  const items = [{ productId: 1, customQuantity: 1, customPrice: 100 }, own(sold), own(returned)]
  const totals = recomputeTotals({ items, tax: { details } })
  for (const place of [{}, { readOnly: true, printPreview: true }]) {
    const rows = totalRows(totals, { tax: { details }, ...place })
    const parts = rows.filter(({ isSum }) => !isSum).map(({ amount }) => toCents(amount))
    expect(toAmount(parts.reduce((before, next) => before + next, 0))).toBe(totals.estimatedCostWithTax)
  }
})

test.each([
  [0, 150], [100, 150], [450, 150], [1000, 500], [450, 500],
])('the balance is all that is still owed, and deposit and scheduled payments ask for no more, if $%d are paid and the last payment is $%d', (paidAmount, amount) => {
  const paymentSchedule = { typeId: PaymentScheduleType.Split, details: [{ name: 'Walls', amount: 300 }, { name: 'Trim', amount }] }
  const project = { appVersion: 2, estimatedCostWithTax: 1000, requestDeposit: true, deposit: 30, paidAmount, paymentSchedule }
  const items = [{ productId: 1, customQuantity: 1, customPrice: 1000 }]
  const rows = totalRows(recomputeTotals({ items, tax: {}, project }), { project, readOnly: true })
  const owed = 1000 - paidAmount
  expect(rows.at(-1)!.amount).toBe(owed)
  const parts = rows.filter(({ isPart }) => isPart)
  expect(parts.reduce((sum, part) => sum + part.amount!, 0)).toBeLessThanOrEqual(owed)
  expect(parts.filter((part) => !part.amount), 'parts without an amount').toEqual([])
})

test('clients see the percentage of a discount only if it applies to the whole subtotal', () => {
  const tax = { discount: 10, details: [] }
  const rateOf = (items: object[], place = { readOnly: true, printPreview: true }) =>
    totalRows(recomputeTotals({ items: items as ShoppingItem[], tax }), { tax, ...place }).find(({ amount }) => amount! < 0)?.rate
  const job = { productId: 1, customQuantity: 3, customPrice: 33.33 }
  const hours = { productId: 1, customQuantity: 2, customPrice: 60, tax: { details: [] } }
  expect([rateOf([job]), rateOf([job, hours]), rateOf([job, hours], { readOnly: false, printPreview: false })]).toEqual(['10%', undefined, '10%'])
})
