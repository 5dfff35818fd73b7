import type { ProjectStatus } from './projectStatus'

/** Costs and incomes of a project and its jobs. */
export interface ProjectReportTotals {
  statusList: { status: ProjectStatus, count: number }[]
  totalEstimatedCost: number
  totalSec: number
  totalDuration: number
  /** The estimate that the project was made from. */
  fromProjectId?: number | null
  users: { id: number | string, name: string, totalDuration: number }[]
  grandTotalExpenses: number
  totalExpenses: number
  totalSalaries: number
  totalDistanceAmount: number
  totalMileages: number
  grandTotalIncomes: number
  totalOperations: number
  totalInvoiced: number
  totalPaid: number
  totalOverdue: number
}
