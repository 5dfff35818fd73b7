import { toAmount, toCents } from '../cents'

/** How the yearly report counts an invoice. */
export enum ReportStatus { Paid = 0, Open = 1, Overdue = 2 }

interface Total { total: number, paid: number }

/** Amounts invoiced, paid and spent in a year. Those that the user may not see are missing. */
export interface YearlyReport {
  year?: number
  totalPaid?: Pick<Total, 'total'>
  totalPending?: Total
  totalOverdue?: Total
  invoices?: { date: string | null, status: ReportStatus, total: number, paid: number }[]
  totalExpensesAmount?: number
  totalServiceBillableAmount?: number
}

export const chartSeries = ['paid', 'overdue', 'open'] as const
export type ChartSeries = typeof chartSeries[number]

/** Returns the invoices of a year by month, from January on. The series are stacked: each one includes those before it. */
export function invoiceChart(report: YearlyReport | undefined, now: Date) {
  const year = report?.year ?? now.getFullYear()
  const { totalPaid, totalPending, totalOverdue, invoices = [] } = report ?? {}
  const months = !report ? 1 : year === now.getFullYear() ? now.getMonth() + 1 : 12
  const data: Record<ChartSeries, number[]> = { paid: [], overdue: [], open: [] }
  for (let month = 0; month < months; month++) {
    const start = `${year}-${String(month + 1).padStart(2, '0')}`
    const ofMonth = invoices.filter(({ date }) => date?.startsWith(start))
    const sum = (amount: (invoice: typeof ofMonth[number]) => number) =>
      ofMonth.reduce((cents, invoice) => cents + toCents(amount(invoice)), 0)
    const unpaid = (wanted: ReportStatus) => sum(({ status, total, paid }) => (status === wanted ? total - paid : 0))
    const paid = sum(({ paid }) => paid)
    const overdue = paid + unpaid(ReportStatus.Overdue)
    data.paid.push(toAmount(paid))
    data.overdue.push(toAmount(overdue))
    data.open.push(toAmount(overdue + unpaid(ReportStatus.Open)))
  }
  const rest = (group?: Total) => group && toAmount(toCents(group.total) - toCents(group.paid))
  return {
    year, data,
    totals: {
      paid: totalPaid && toAmount(toCents(totalPaid.total) + toCents(totalOverdue?.paid) + toCents(totalPending?.paid)),
      overdue: rest(totalOverdue), open: rest(totalPending),
    } as Record<ChartSeries, number | undefined>,
  }
}
export type InvoiceChart = ReturnType<typeof invoiceChart>
