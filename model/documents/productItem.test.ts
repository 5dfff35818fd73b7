import { expect, test } from 'vitest'
import { productUnitInfo } from './productItem'

test('the text after a price names its quantity and unit', () => {
  const info = (value: object) => productUnitInfo({ label: '', value }, (key) => key)
  const board = { estimatedUnitPrice: 9, unitQuantity: 8, unitCategory: 'length', unit: 'ft' }
  expect([board, { ...board, unitQuantity: 1 }, { ...board, unit: 'cubit' }, { ...board, estimatedUnitPrice: null }, {}].map(info))
    .toEqual([' U.PER 8 U.LF', ' U.PER U.LF', '', null, null])
})
