import { isVisible } from '../../model/accessRights'
import { addMS } from '../../model/dates/dates'
import type { ProjectListEntry } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import type { Mileage } from '../../model/mileages'
import { roundMoney } from '../../model/money'
import type { WorkLog } from '../../model/timesheet'
import { timesheetService } from '../calendar/timesheetService'
import { dateText } from '../controls/display/dateText'
import { res, type TextKey } from '../core/texts/texts'
import type { businessPeriod } from '../core/user/businessDates'
import { getUserProfile } from '../core/user/profile'
import { projectService } from '../documents/projectService'
import { mileageService } from '../mileages/mileageService'
import { expenseService } from '../transactions/expenseService'
import type { InvoiceMakerOptions } from './makerService'

/** A job, hours, an expense or a mileage, as the dialog shows it. */
export interface InvoiceEntry {
  id?: string | number | null
  checked?: boolean
  name?: string | null
  description?: string | null
  owner?: string | null
  clientName?: string | null
  /** The job or project of hours, an expense or a mileage. */
  projectId?: number | null
  projectName?: string | null
  cost?: number | null
  /** For hours. Jobs have the duration of their appointment here. */
  durationSec?: number | null
  expenseCategory?: string | null
  job?: ProjectListEntry
  mileage?: Mileage
}

interface SectionKind {
  /** The name of the right to see these entries. */
  kind: 'jobs' | 'timesheet' | 'expenses' | 'mileages'
  label: TextKey
  /** Names of fields of the request. `mergedName` is the name of a single line for all entries, at first the text `usualName`. */
  include: 'includeJobs' | 'includeWorkLogs' | 'includeExpenses' | 'includeMileages'
  ids: string
  mergedName?: string
  usualName?: TextKey
  load: (query: ReturnType<typeof businessPeriod>, parentProjectId: number) => Promise<InvoiceEntry[] | undefined>
}

/** Dates are those of the business, as on the invoice. */
const textOf = (date: WorkLog['startDate'], kind: 'weekdaymonth' | 'time') => dateText(date, kind, getUserProfile().timeZone)
const timeOf = ({ startDate, endDate, durationSec }: WorkLog) =>
  `${textOf(startDate, 'weekdaymonth')} - (${textOf(startDate, 'time')} - ${(durationSec ?? 0) >= 86_400 ? '+' : ''}${textOf(endDate, 'time')})`

export const mileageEntry = (mileage: Mileage): InvoiceEntry => ({
  ...mileage, mileage, name: mileage.name || textOf(mileage.date, 'weekdaymonth'),
  cost: mileage.distance && mileage.rate ? roundMoney(mileage.distance * mileage.rate) : undefined,
})

const kinds: SectionKind[] = [
  {
    kind: 'jobs', label: 'IMAKER.INCJOBS', include: 'includeJobs', ids: 'selectedJobsIds',
    async load({ endDate, ...query }, parentProjectId) {
      // This request adds 24 hours to the end, the others don't.
      const period = { ...query, endDate: addMS(endDate, -86_400_000).toISOString() }
      const { found } = await projectService.loadProjectJobs(parentProjectId, { ...period, statusFilter: ProjectStatus.Done })
      return found?.items.map((job) => ({ ...job, job, cost: job.estimatedCost }))
    },
  },
  {
    kind: 'timesheet', label: 'IMAKER.INCWORKLOGS', include: 'includeWorkLogs', ids: 'selectedWorkLogIds',
    mergedName: 'singleEntryWorkLogsName', usualName: 'IMAKER.SENTRYWORKLOGS',
    load: async (query) => (await timesheetService.getWorkLog(query)).filter(({ endDate }) => endDate)
      .map((log) => ({ ...log, name: timeOf(log), description: log.comment })),
  },
  {
    kind: 'expenses', label: 'IMAKER.INCEXPENSES', include: 'includeExpenses', ids: 'selectedExpenseIds',
    mergedName: 'singleEntryExpensesName', usualName: 'IMAKER.SENTRYEXPENSES',
    load: async (query) => (await expenseService.getExpenses(query))?.all?.items.filter(({ validated }) => validated)
      .map((expense) => ({ ...expense, cost: expense.paymentType === 'creditnote' ? -(expense.value ?? 0) : expense.value })),
  },
  {
    kind: 'mileages', label: 'IMAKER.INCMILEAGES', include: 'includeMileages', ids: 'selectedMileageIds',
    mergedName: 'singleEntryMileagesName', usualName: 'IMAKER.SENTRYMILEAGES',
    load: async (query) => (await mileageService.getMileages(query))?.all?.items.filter(({ distance }) => distance).map(mileageEntry),
  },
]

/** Returns a section of the dialog for each kind that the user may see. Jobs are only offered within a project. */
export const invoiceSections = (options: InvoiceMakerOptions) =>
  kinds.filter(({ kind }) => isVisible(getUserProfile()[kind]) && (kind !== 'jobs' || options.parentProjectId)).map((kind) => ({
    ...kind, isIncluded: !!options[kind.include], entries: undefined as InvoiceEntry[] | undefined,
    isMerged: false, name: kind.usualName && res(kind.usualName),
  }))
