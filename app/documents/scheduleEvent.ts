import { isEditable } from '../../model/accessRights'
import type { AgendaItem } from '../../model/agenda'
import type { Project } from '../../model/documents/project'
import type { EntryOptions } from '../calendar/calendarEvents'
import { broadcast, hasListener } from '../core/events'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'

export const canScheduleEvent = () => hasListener('show-agenda-event') && isEditable(getUserProfile().agenda)

/** Opens a new appointment about a document. The date for which the document itself is scheduled doesn't change. */
export function scheduleEvent({ id, clientId, propertyId }: Project, more: AgendaItem = {}, options?: EntryOptions) {
  broadcast('show-agenda-event', { agenda: { title: '', projectId: Number(id), clientId, propertyId, ...more }, options })
}
/** Opens a new appointment for a job, with the job's assignee. */
export const scheduleWork = (project: Project, options?: EntryOptions) => scheduleEvent(project, {
  title: res('TS.WORKORDER'), assignee: project.assignee, assigneeGroupId: project.assigneeGroupId,
}, options)
