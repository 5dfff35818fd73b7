import type { Project } from '../../model/documents/project'
import { sql, type Database } from '../core/database'
import { teamsNamed, userName } from '../core/members'
import { DocumentEvent, noteEvent } from '../history/eventLog'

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
