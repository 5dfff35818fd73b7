import type { AgendaItem } from '../../model/agenda'
import type { ProjectListEntry } from '../../model/documents/project'
import type { CalendarEntry } from '../calendar/calendarView'

/** Returns the entries of the project's chart: appointments with the status of their jobs, then jobs without an appointment. */
export function backlogPlan(jobs: ProjectListEntry[], appointments: AgendaItem[]): CalendarEntry[] {
  const byId = new Map(jobs.map((job) => [job.id, job]))
  const planned = new Set(appointments.map(({ projectId }) => projectId))
  return [
    ...appointments.map((item) => ({ ...item, status: byId.get(item.projectId!)?.status })),
    ...jobs.filter(({ id }) => !planned.has(id)).map(({ id, name, status, assigneeUserName, owner }) => (
      { title: name, projectId: id, bindToProject: true, status, assigneeName: assigneeUserName || owner })),
  ]
}
