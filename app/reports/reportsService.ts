import { http } from '../core/http/http'

interface Total { total: number, paid: number }

/** What was invoiced, paid and spent; what the server does not tell yet is absent. */
export interface Report {
  totalPaid?: Pick<Total, 'total'>
  totalPending?: Total
  totalOverdue?: Total
  totalExpensesAmount?: number
  totalServiceBillableAmount?: number
}

export const reportsService = {
  /** All of a client's, else that of a period. */
  getReport: (query: { clientId?: number | string | null, includeDetails?: boolean }) => http.get<Report>('report', query),
}
