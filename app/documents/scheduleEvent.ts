import { isEditable } from '../../model/accessRights'
import type { AgendaItem } from '../../model/agenda'
import type { Project } from '../../model/documents/project'
import type { EntryOptions } from '../calendar/calendarEvents'
import { broadcast, hasListener } from '../core/events'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'

export const canScheduleEvent = () => hasListener('show-agenda-event') && isEditable(getUserProfile().agenda)

/** Makes an appointment about a document, which stands beside its own schedule. */
export function scheduleEvent({ id, clientId, propertyId }: Project, more: AgendaItem = {}, options?: EntryOptions) {
  broadcast('show-agenda-event', { agenda: { title: '', projectId: Number(id), clientId, propertyId, ...more }, options })
}
/** The same for work to do: it falls to whoever does that. */
export const scheduleWork = (project: Project, options?: EntryOptions) => scheduleEvent(project, {
  title: res('TS.WORKORDER'), assignee: project.assignee, assigneeGroupId: project.assigneeGroupId,
}, options)
