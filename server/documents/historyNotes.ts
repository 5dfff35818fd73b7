import { differs } from '../../model/objects'
import type { Project } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { sql, type Database } from '../core/database'
import { membersIn, teamsNamed, userName } from '../core/members'
import type { RequestContext } from '../core/route'
import { workspaceOf } from '../core/workspaceOf'
import { DocumentEvent, noteEvent } from '../history/eventLog'
import { contentFields } from './documentFields'

type Made = Project & { id: number, userId: number }

/** The events that the history gets when somebody chooses a status. */
const statusEvents: Partial<Record<ProjectStatus, DocumentEvent>> = {
  [ProjectStatus.Draft]: DocumentEvent.Draft,
  [ProjectStatus.Accepted]: DocumentEvent.Accepted,
  [ProjectStatus.Declined]: DocumentEvent.Declined,
  [ProjectStatus.Canceled]: DocumentEvent.Canceled,
  [ProjectStatus.Invoiced]: DocumentEvent.Invoiced,
  [ProjectStatus.Archived]: DocumentEvent.Archived,
  [ProjectStatus.Deleted]: DocumentEvent.Deleted,
  [ProjectStatus.Todo]: DocumentEvent.Todo,
  [ProjectStatus.InProgress]: DocumentEvent.InProgress,
  [ProjectStatus.Done]: DocumentEvent.Done,
  [ProjectStatus.Blocked]: DocumentEvent.Blocked,
  [ProjectStatus.Pending]: DocumentEvent.Pending,
  [ProjectStatus.ToOrder]: DocumentEvent.ToOrder,
  [ProjectStatus.Ordered]: DocumentEvent.Ordered,
  [ProjectStatus.Delivered]: DocumentEvent.Delivered,
}

const areSeveral = (db: Database, id: number) => membersIn(db, workspaceOf(db, sql`project`, id)).length > 1

/** Notes in the history who created a document, if the business has several members. */
function noteMaker(db: Database, { id, userId }: Made) {
  if (areSeveral(db, id)) noteEvent(db, id, DocumentEvent.CreatedBy, userName(db, userId))
}

/** Notes a new status in the history, with the member's name if the business has several. Changes by clients have no name. */
function noteStatus(db: Database, { id, status }: Made, member?: number) {
  const event = statusEvents[status ?? ProjectStatus.Draft]
  if (event) noteEvent(db, id, event, member && areSeveral(db, id) ? userName(db, member) : null)
}

/** Notes in the history who edits a document, unless the same person was the last to create or edit it. */
export function noteEditor(db: Database, user: number, { id, userId }: Made) {
  const last = db.get<{ value: string | null }>(sql`select value from event
    where project = ${id} and eventType in (${DocumentEvent.CreatedBy}, ${DocumentEvent.EditedBy}) order by id desc limit 1`)
  const name = userName(db, user)
  if (name && name !== (last?.value ?? userName(db, userId))) noteEvent(db, id, DocumentEvent.EditedBy, name)
}

/** Notes in the history when a document is assigned to somebody or moved to a project, or taken away from there. */
function noteMoves(db: Database, old: Project, next: Made) {
  const holder = ({ assignee, assigneeGroupId }: Project) =>
    (assigneeGroupId ? teamsNamed(db, [assigneeGroupId]).get(assigneeGroupId)?.name : assignee && userName(db, Number(assignee)))
  const parent = ({ parentProjectId }: Project) =>
    parentProjectId && db.get<{ name: string | null }>(sql`select data ->> 'name' as name from project where id = ${parentProjectId}`)?.name

  const isGiven = !!(next.assignee || next.assigneeGroupId)
  if (String(old.assignee ?? '') !== String(next.assignee ?? '') || (old.assigneeGroupId ?? null) !== (next.assigneeGroupId ?? null)) {
    noteEvent(db, next.id, isGiven ? DocumentEvent.AssignedTo : DocumentEvent.UnassignedFrom, holder(isGiven ? next : old))
  }
  if ((old.parentProjectId ?? null) !== (next.parentProjectId ?? null)) {
    const isMoved = !!next.parentProjectId
    noteEvent(db, next.id, isMoved ? DocumentEvent.MovedToProject : DocumentEvent.MovedOutOfProject, parent(isMoved ? next : old))
  }
}

/** Notes in the history what a request has changed in a document. Without `ctx`, the server has changed it, which needs no note. */
export function noteChange(db: Database, ctx: RequestContext | undefined, old: Project | undefined, next: Made) {
  if (!old) return noteMaker(db, next)
  if (!ctx) return
  const { caller } = ctx
  const member = caller && caller.workspace === workspaceOf(db, sql`project`, next.id) ? caller.user : undefined
  noteMoves(db, old, next)
  if (member && contentFields.some((field) => differs(old[field], next[field]))) noteEditor(db, member, next)
  if (old.status !== next.status) noteStatus(db, next, member)
}
