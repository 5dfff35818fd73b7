import type { Project } from '../../model/documents/project'
import { sql, type Database } from '../core/database'
import { membersIn, teamsNamed, userName } from '../core/members'
import { workspaceOf } from '../core/workspaceOf'
import { DocumentEvent, noteEvent } from '../history/eventLog'

type Made = Project & { id: number, userId: number }

const areSeveral = (db: Database, id: number) => membersIn(db, workspaceOf(db, sql`project`, id)).length > 1

/** Where several work in a business, the history begins with who made a document. */
export function noteMaker(db: Database, { id, userId }: Made) {
  if (areSeveral(db, id)) noteEvent(db, id, DocumentEvent.CreatedBy, userName(db, userId))
}

/** There it also says which of them has changed a status; what a client does has no name. */
export const noteStatus = (db: Database, id: number, event: DocumentEvent, member?: number) =>
  noteEvent(db, id, event, member && areSeveral(db, id) ? userName(db, member) : null)

/** The history names who goes on with a document that somebody else has made or changed last. */
export function noteEditor(db: Database, user: number, { id, userId }: Made) {
  const last = db.get<{ value: string | null }>(sql`select value from event
    where project = ${id} and eventType in (${DocumentEvent.CreatedBy}, ${DocumentEvent.EditedBy}) order by id desc limit 1`)
  const name = userName(db, user)
  if (name && name !== (last?.value ?? userName(db, userId))) noteEvent(db, id, DocumentEvent.EditedBy, name)
}

/** The history names whom a document was given to, and the project that it was moved into; or whom and what it has left. */
export function noteMoves(db: Database, old: Project, next: Project & { id: number }) {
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
