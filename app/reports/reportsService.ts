import type { YearlyReport } from '../../model/reports/invoiceChart'
import type { BalanceReportAccount, ReportKind, ReportLine, SimpleReport } from '../../model/reports/reports'
import { http } from '../core/http/http'

/** What reports are narrowed by; an empty value means all. */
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

export const reportsService = {
  /** The invoices of a year; all of a client's when no period is given. */
  getReport: (query: { clientId?: number | string | null, includeDetails?: boolean, silent?: true } & Omit<ReportFilter, 'clientId'>) =>
    http.get<YearlyReport>('report', query),
  getSimpleReport: (filter: ReportFilter) => http.get<SimpleReport>('simplereport', filter),
  getOperations: async (filter: ReportFilter) => (await http.get<{ ops: { items: ReportLine[] } }>('operations', filter)).ops.items,
  getBalanceReport: async (filter: ReportFilter) => (await http.get<{ accounts: BalanceReportAccount[] }>('balancereport', filter)).accounts,
  getLines: async (kind: ReportKind, filter: ReportFilter) => (await http.get<{ lines: ReportLine[] }>(`${kind}report`, filter)).lines,
  async exportCsv(kind: ReportKind | 'transaction', filter: ReportFilter) {
    const { downloadFile } = await import('../core/http/fileDownloader')
    await downloadFile(`export/${kind}/${kind}.csv`, { ...filter, sendNotification: true })
  },
}
