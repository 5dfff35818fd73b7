import type { DateLike } from '../../model/dates/dates'
import type { WorkLog } from '../../model/timesheet'
import { analyticsService } from '../core/device/analytics'
import { http } from '../core/http/http'
import { teamService } from '../team/teamService'
import { entryChange, writtenFor } from './agendaService'

type Id = number | string

export interface WorkLogQuery {
  /** The end is excluded. */
  startDate?: DateLike
  endDate?: DateLike
  impersonateUserId?: Id | null
  impersonateGroupId?: Id | null
  workLogId?: Id
  projectId?: Id | null
  clientId?: Id | null
  userIdFilter?: Id | null
  excludeInvoiced?: boolean
}

interface LaborTemplate { design: { children: { rate?: number }[] } }
export interface HourlyRate { labor: LaborTemplate, rate: number | null }

export const timesheetService = {
  getWorkLog: async (query: WorkLogQuery) => (await http.get<{ items: WorkLog[] }>('worklog', query))?.items ?? [],
  /** The `requestKey` of createOnce() prevents double hours when a request is repeated after a lost response. */
  postWorkLog(log: WorkLog, requestKey?: string) {
    analyticsService.sendEvent('create_worklog')
    return http.post<WorkLog>('worklog', log, { ...writtenFor(log), requestKey })
  },
  updateWorkLog(log: WorkLog, seen?: WorkLog) {
    const { body, query } = entryChange(log, seen)
    return http.put<WorkLog>(`worklog/${log.id}`, body, { ...writtenFor(log), ...query })
  },
  deleteWorkLog: (log: WorkLog) => http.delete(`worklog/${log.id}`, undefined, writtenFor(log)),
  /** Returns what a client pays for an hour of work: the rate in the first line of the template "labor". */
  async getHourlyRate(): Promise<HourlyRate> {
    const labor = await http.get<LaborTemplate>('project/labor')
    return { labor, rate: labor.design.children[0]?.rate ?? null }
  },
  setHourlyRate({ labor: { design, ...labor } }: HourlyRate, rate: number) {
    const [hours, ...others] = design.children
    return http.post('calc', { ...labor, design: { ...design, children: [{ ...hours, rate }, ...others] } }, { projectId: 'labor' })
  },
  /** Returns what an hour of a member costs the business by default. */
  getDefaultRate: async (userId: Id) => (await teamService.getTeamMember(userId)).defaultRate,
}
