/*
 * Pins down the stacking of the series, the choice of months and the totals.
 */
import { expect, test } from 'vitest'
import { invoiceChart, ReportStatus } from './invoiceChart'

test('each month shows paid, overdue and open amounts on top of each other, up to the current month', () => {
  // Months are matched by the text of the date, so an hour before February in UTC still counts for
  // January in any time zone.
  const invoices = [
    { date: '2026-01-31T23:00:00Z', status: ReportStatus.Paid, total: 100, paid: 100 },
    { date: '2026-02-01T00:00:00Z', status: ReportStatus.Overdue, total: 50, paid: 20 },
    { date: '2026-02-10T12:00:00Z', status: ReportStatus.Open, total: 80, paid: 0.1 },
  ]
  const report = { year: 2026, invoices, totalPaid: { total: 100, paid: 100 }, totalOverdue: { total: 50, paid: 20 } }
  // February: 20 + 0.1 = 20.1 paid, plus 30 overdue is 50.1, plus 79.9 open is 130. Without
  // `totalPending` the open total is undefined, not 0.
  expect(invoiceChart(report, new Date(2026, 1, 15))).toEqual({
    year: 2026, data: { paid: [100, 20.1], overdue: [100, 50.1], open: [100, 130] }, totals: { paid: 120, overdue: 30, open: undefined },
  })
  // Seen from a later year, the report covers all twelve months.
  expect(invoiceChart(report, new Date(2027, 1, 15)).data.paid).toHaveLength(12)
})
