/*
 * Builds columns from a few partial lines and compares only headings and sums, so that columns
 * without a sum don't show up in the expected lists.
 */
import { expect, test } from 'vitest'
import { reportColumns } from './reportColumns'
import type { ReportKind, ReportLine } from './reports'

const totals = (kind: ReportKind, ...lines: Partial<ReportLine>[]) => reportColumns(kind, lines as ReportLine[], 'km')
  .filter(({ total }) => total !== undefined).map(({ title, total }) => [Object.values(title)[0], Math.round(total! * 100) / 100])

test('categories and taxes have their own columns, with sums of the lines that have a value', () => {
  // The distance is 10 mi = 16.09 km plus 10 km. "Sales" precedes "labour" because capitals sort
  // first. Taxes of expenses keep the order of the lines, QST before GST, whereas those of
  // invoices are sorted, the nameless one first.
  expect(totals('detailed',
    { type: 'income', operationAmount: 0.1, category: 'labour' }, { type: 'income', operationAmount: 0.2, category: 'Sales' },
    { type: 'expense', expenseAmount: 11.5, category: 'Fuel', expenseTaxes: { QST: 1, GST: 0.5 } },
    { type: 'invoice', taxes: { QST: 10, '': 5 }, afterTaxAmount: 115 }, { type: 'mileage', distance: 10, distanceUnit: 'mi' },
    { type: 'mileage', distance: 10, distanceUnit: 'km' }, { type: 'worklog', durationSec: 7200 },
  )).toEqual([
    ['DR.10', 0.3], ['Sales', 0.2], ['labour', 0.1], ['DR.11', 11.5], ['Fuel', 11.5], ['QST', 1], ['GST', 0.5], ['DR.15', 7200],
    ['DR.18', 26.09], ['ITEMS.TAX', 5], ['QST', 10], ['DR.23', 115],
  ])
  // Without any tax, the column for the amount before taxes is left out too.
  expect(totals('expense', { amount: 5 })).toEqual([['ER.12', 5]])
  expect(totals('expense', { amount: 5, beforeTaxAmount: 4, taxes: { GST: 1 } })).toEqual([['ER.9', 4], ['GST', 1], ['ER.12', 5]])
})
