import { expect, test } from 'vitest'
import { findCurrency } from '../currencies'
import { formatUrlString } from '../formatUrlString'
import { convertQuantityWithUnitToPerItem } from './itemHelper'
import { build, itemUnitInfo } from './itemUnitText'
import { DepositMode, markAlreadyPaidItems } from './paymentSchedule'
import { getDepositAmount, hasMissingPrices } from './projectHelper'
import { projectName } from './projectName'
import { ProjectType } from './projectType'

const reader = { text: (key: string) => key, currency: findCurrency('USD') }

test('deposits are rounded to the cent and never higher than the total', () => {
  const deposit = (requestDeposit: boolean, depositMode: DepositMode, deposit: number, total: number, typeId?: ProjectType) =>
    getDepositAmount({ typeId, requestDeposit, depositMode, deposit, estimatedCostWithTax: total })
  expect([deposit(true, 0, 10, 34.56), deposit(true, 1, 500, 300), deposit(false, 1, 5, 300)]).toEqual([3.46, 300, null])
  expect(deposit(true, 0, 10, 300, ProjectType.WorkJob)).toBe(null)
})

test('payments beyond the deposit cover the payment schedule from the top', () => {
  const due = (amounts: number[], deposit: number, sum: number) =>
    markAlreadyPaidItems(amounts.map((amount) => ({ amount })), deposit, sum).map((row) => (row.paid ? 'paid' : row.due))
  expect(due([100, 250, 150], 200, 500)).toEqual(['paid', 50, 150])
  expect(due([0.1, 0, 0.2], 0, 0.3)).toEqual(['paid', 0, 'paid'])
  expect(due([100, 250], 200, 150)).toEqual([100, 250])
})

test.each([
  [20, 'length', 'ft', 8, 'length', 'ft', 3],
  [2.1, 'length', 'm', 0.3, 'length', 'm', 7],
  [6, 'length', 'ft', 2, 'length', 'm', 10],
  [160.2116, 'area', 'm2', 2.9768, 'area', 'ft2', 5],
  [5.5, 'length', 'ft', 1, 'length', 'ft', 5.5],
  [1.5, 'time', 'h', 1, 'time', 'h', 1.5],
  [5.5, 'length', 'ft', 0, 'length', 'ft', 5.5],
  [5.5, 'length', 'ft', 8, null, null, 5.5],
  [20, 'time', 'h', 1, 'length', 'ft', 20],
])('converts %s %s %s to pieces of %s', (quantity, category, unit, holds, defaultCategory, defaultUnit, pieces) => {
  expect(convertQuantityWithUnitToPerItem(quantity, category, unit, holds, defaultCategory, defaultUnit)).toBe(pieces)
})

test('the price of a line is shown per unit of its quantity', () => {
  const feet = { unitCategory: 'length', unit: 'ft', itemUnitCategory: 'length', itemUnit: 'ft' }
  const boards = { ...feet, inputQuantity: 10, customQuantity: 2, itemUnitQuantity: 5, priceWithMarkup: 40 }
  const info = (item: object) => itemUnitInfo(item, reader)
  expect(info(boards)).toBe('10 U.LF @ $8.0000 U.PER U.LF')
  expect(info({ ...boards, discount: 5 })).toBe('10 U.LF @ $7.5000 U.PER U.LF')
  expect(info({ ...feet, customQuantity: 1200.5, customPrice: 3 })).toBe('1,200.5 U.LF @ $3.00 U.PER U.LF')
  // Clocked hours are shown in hours and minutes, typed hours as the number that was typed.
  const hours = (seconds: number, isClocked = true) => info({ customQuantity: seconds / 3600, unitCategory: 'time', unit: 'h', customPrice: 90, isClocked })
  expect([5100, 462, 7200].map((seconds) => hours(seconds))).toEqual(['1h25 @ $90.00 U.PER U.HOUR', '0h07m42s @ $90.00 U.PER U.HOUR', '2 U.HR @ $90.00 U.PER U.HOUR'])
  expect(hours(5400, false)).toBe('1.5 U.HR @ $90.00 U.PER U.HOUR')
  expect([info({ ...boards, customQuantity: 0 }), info({ customQuantity: 1 })]).toEqual([null, null])
})

test('the form for a new line shows how many pieces are billed', () => {
  const board = { estimatedUnitPrice: 9.48, unitCategory: 'length', unit: 'ft', unitQuantity: 8, defaultUnitCategory: 'length', defaultUnit: 'ft' }
  expect(build({ customQuantity: '20', model: {}, itemUnitDuo: 'length-ft' }, board, reader))
    .toEqual({ unitPrefix: '20', unitExtra: '@ $9.48 U.PER 8 U.LF', totalQty: 3, unitTotal: '3 MENU.ITEMS ($28.44)' })
  expect(build({ customQuantity: 2 }, {}, reader)).toEqual({ unitPrefix: '2', unitExtra: '', totalQty: 2, unitTotal: '' })
})

test('a price of 0 counts as missing, but headings of sections need none', () => {
  expect([[{ productId: 1, customPrice: 0, price: 0 }], [{ productId: 0 }], undefined].map((items) => hasMissingPrices({ items })))
    .toEqual([true, false, false])
})

test('lists name documents by client, project or name', () => {
  const job = { typeId: ProjectType.WorkJob, name: 'Paint', clientName: 'Roy', parentProjectId: 7, parentProjectName: 'House' }
  const noName = 'No Names'
  expect(projectName(job, { noName })).toBe('Roy / House')
  expect(projectName(job, { noName, singleLine: true })).toBe('Roy / House / Paint')
  expect(projectName({ ...job, name: '' }, { noName, parentProjectId: '7' })).toBe(noName)
  expect(projectName({ typeId: ProjectType.Estimate, name: '12', customType: 'Budget' }, { noName })).toBe('12 - Budget')
  expect(projectName({}, { noName })).toBe(null)
})

test('addresses can end with a readable name', () => {
  expect(formatUrlString('Oak 2x4 Post (8\')')).toBe('oak-2x4-post--8-')
})
