import type { YearlyReport } from '../../model/reports/invoiceChart'

const sum = (...amounts: (number | undefined)[]) => amounts.reduce<number>((before, amount) => before + (amount ?? 0), 0)
const share = (part: number, whole: number) => (whole > 0 ? 100 * part / whole : 0)

/** Returns two bars with the same scale, widths in percent: the costs of a client, and what they were billed. */
export function clientTotals({ totalPaid, totalPending, totalOverdue, totalExpensesAmount, totalServiceBillableAmount }: YearlyReport) {
  const bars = [
    { expenses: sum(totalExpensesAmount), services: sum(totalServiceBillableAmount) },
    {
      paid: sum(totalPaid?.total, totalPending?.paid, totalOverdue?.paid),
      overdue: sum(totalOverdue?.total) - sum(totalOverdue?.paid),
      open: sum(totalPending?.total) - sum(totalPending?.paid),
    },
  ]
  const totals = bars.map((parts) => sum(...Object.values(parts)))
  return bars.map((parts, index) => {
    const total = totals[index]
    return {
      total,
      // An empty bar has the full width, and is grey.
      width: share(total, Math.max(...totals)) || 100,
      parts: Object.entries(parts).map(([name, amount]) => ({ name, amount, width: share(amount, total) })),
    }
  })
}
