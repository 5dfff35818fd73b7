import { isVisible } from '../../model/accessRights'
import type { ProjectListEntry } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import type { Mileage } from '../../model/mileages'
import type { WorkLog } from '../../model/timesheet'
import type { Expense } from '../../model/transactions'
import { timesheetService } from '../calendar/timesheetService'
import type { TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { projectService } from '../documents/projectService'
import { mileageService } from '../mileages/mileageService'
import { expenseService } from '../transactions/expenseService'
import type { InvoiceMakerOptions } from './makerService'

type Ticked = { checked?: boolean }
export type JobEntry = ProjectListEntry & Ticked
export type HoursEntry = WorkLog & Ticked
export type ExpenseEntry = Expense & Ticked & { owner?: string | null, expenseCategory?: string | null }
export type MileageEntry = Mileage & Ticked

/** The kinds of entries that an invoice can contain, in the order of the dialog. `ids` and `mergedName` are field names of the request. */
const sections = [
  {
    kind: 'jobs', right: 'jobs', include: 'includeJobs', ids: 'selectedJobsIds', label: 'IMAKER.INCJOBS',
    load: async (query: object, parentProjectId: number) =>
      (await projectService.loadProjectJobs(parentProjectId, { ...query, statusFilter: ProjectStatus.Done })).found?.items,
  },
  {
    kind: 'hours', right: 'timesheet', include: 'includeWorkLogs', ids: 'selectedWorkLogIds', label: 'IMAKER.INCWORKLOGS',
    mergedName: 'singleEntryWorkLogsName', usualName: 'IMAKER.SENTRYWORKLOGS',
    load: async (query: object) => (await timesheetService.getWorkLog(query)).filter(({ endDate }) => endDate),
  },
  {
    kind: 'expenses', right: 'expenses', include: 'includeExpenses', ids: 'selectedExpenseIds', label: 'IMAKER.INCEXPENSES',
    mergedName: 'singleEntryExpensesName', usualName: 'IMAKER.SENTRYEXPENSES',
    load: async (query: object) => (await expenseService.getExpenses(query))?.all?.items.filter(({ validated }) => validated),
  },
  {
    kind: 'mileages', right: 'mileages', include: 'includeMileages', ids: 'selectedMileageIds', label: 'IMAKER.INCMILEAGES',
    mergedName: 'singleEntryMileagesName', usualName: 'IMAKER.SENTRYMILEAGES',
    load: async (query: object) => (await mileageService.getMileages(query))?.all?.items.filter(({ distance }) => distance),
  },
] as const satisfies readonly { include: keyof InvoiceMakerOptions, label: TextKey, [rest: string]: unknown }[]

/** Returns the kinds that the user may see. Jobs are only offered within a project. */
export const visibleSections = ({ parentProjectId }: InvoiceMakerOptions) =>
  sections.filter(({ kind, right }) => isVisible(getUserProfile()[right]) && (kind !== 'jobs' || parentProjectId))
