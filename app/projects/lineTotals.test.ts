import { expect, test } from 'vitest'
import type { Tax } from '../../model/documents/tax'
import { lineTotals } from './lineTotals'

const details = [{ enable: true, name: 'GST', rate: 5 }]
test.each<[string, Tax, number[]]>([
  ['rates', { markup: 20, discount: 10, details }, [1134, 226.8, 105]],
  ['fixed amounts', { markup: 120, markupMode: 1, discount: 60, discountMode: 1, details }, [1102.5, 220.5, 105]],
])('the totals of the lines add up to the total of their document: %s', (_name, tax, expected) => {
  const items = [[1000, 1], [100, 2], [100, 1]].map(([customPrice, customQuantity], index) =>
    ({ id: index, productId: 1, customPrice, customQuantity, ...index === 2 && { tax: { details } } }))
  expect(lineTotals({ appVersion: 1.702, tax, items: [{ productId: 0 }, ...items] }).map(({ total }) => total)).toEqual(expected)
})
