import type { Project } from './project'
import { ProjectStatus as Status } from './projectStatus'
import { isWork, ProjectType } from './projectType'

const closed: unknown[] = [Status.Done, Status.Invoiced, Status.Deleted, Status.Delivered]

/** Whether a document may no longer be changed in place: an edit makes a new version of it. */
export function isFrozen({ id, isTemplate, isFrozen, status, isShared, owned, ownedSameTeam, isCloningSharedToOwned }: Project) {
  const isOthers = !!isShared && !owned && !ownedSameTeam
  return !isCloningSharedToOwned && (!id || !!isTemplate || !!isFrozen || closed.includes(status) || isOthers)
}

/** Jobs, their materials and projects change until they are finished; everything else stays as it was sent. */
export const goesOnWhenSent = ({ typeId }: Project) => typeId === ProjectType.Project || isWork(typeId)
const finished: unknown[] = [Status.Done, Status.Ordered, Status.Delivered, Status.Invoiced]

/** Whether a new status freezes the document. */
export const freezesWith = (status: Project['status'], project: Project) =>
  status !== Status.Draft && (!goesOnWhenSent(project) || finished.includes(status))
