import { expect, test } from 'vitest'
import type { YearlyReport } from '../../model/reports/invoiceChart'
import { clientTotals } from './clientTotals'

const paid = { totalPaid: { total: 150 }, totalPending: { total: 120, paid: 20 }, totalOverdue: { total: 130, paid: 30 } }

test.each<[string, YearlyReport, [total: number, width: number, parts: number[]][]]>([
  ['all of it', { ...paid, totalExpensesAmount: 300, totalServiceBillableAmount: 100 }, [[400, 100, [75, 25]], [400, 100, [50, 25, 25]]]],
  ['few expenses', { ...paid, totalExpensesAmount: 100 }, [[100, 25, [100, 0]], [400, 100, [50, 25, 25]]]],
  ['nothing billed', { totalExpensesAmount: 100 }, [[100, 100, [100, 0]], [0, 100, [0, 0, 0]]]],
  ['nothing at all', {}, [[0, 100, [0, 0]], [0, 100, [0, 0, 0]]]],
])('the bars of a client show %s', (_, report, bars) => {
  expect(clientTotals(report).map(({ total, width, parts }) => [total, width, parts.map((part) => part.width)])).toEqual(bars)
})
