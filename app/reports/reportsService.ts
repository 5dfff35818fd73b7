import type { YearlyReport } from '../../model/reports/invoiceChart'
import type { BalanceReportAccount, ReportKind, ReportLine, SimpleReport } from '../../model/reports/reports'
import { timeZone } from '../core/device/timeZone'
import { http } from '../core/http/http'

/** Filters of a report; an empty value means all. */
export interface ReportFilter {
  startDate?: string
  endDate?: string
  assignee?: number | string | null
  assigneeGroupId?: number | null
  accountId?: number | null
  projectId?: number | null
  clientId?: number | null
  propertyId?: number | null
}

const noon = (day?: string) => day && new Date(new Date(day).setHours(12, 0, 0, 0)).toISOString()
/**
 * Adds the time zone of this device, because the account can still contain the one where it was last used. The dates are sent as noon: if
 * the server doesn't know the latest rules for summer time, midnight could count as the day before.
 */
const here = <Query extends Pick<ReportFilter, 'startDate' | 'endDate'>>(query: Query) =>
  ({ ...query, startDate: noon(query.startDate), endDate: noon(query.endDate), timeZone: timeZone() })

export const reportsService = {
  /** Returns the invoices of a year, or without a period all invoices of a client. */
  getReport: (query: { clientId?: number | string | null, includeDetails?: boolean, silent?: true } & Omit<ReportFilter, 'clientId'>) =>
    http.get<YearlyReport>('report', here(query)),
  getSimpleReport: (filter: ReportFilter) => http.get<SimpleReport>('simplereport', here(filter)),
  getOperations: async (filter: ReportFilter) => (await http.get<{ ops: { items: ReportLine[] } }>('operations', here(filter))).ops.items,
  getBalanceReport: async (filter: ReportFilter) => (await http.get<{ accounts: BalanceReportAccount[] }>('balancereport', here(filter))).accounts,
  getLines: async (kind: ReportKind, filter: ReportFilter) => (await http.get<{ lines: ReportLine[] }>(`${kind}report`, here(filter))).lines,
  async exportCsv(kind: ReportKind | 'transaction', filter: ReportFilter) {
    const { downloadFile } = await import('../core/http/fileDownloader')
    await downloadFile(`export/${kind}/${kind}.csv`, { ...here(filter), sendNotification: true })
  },
}
