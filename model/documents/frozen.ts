import type { Project } from './project'
import { ProjectStatus as Status } from './projectStatus'
import { isWork, ProjectType } from './projectType'

const closed: unknown[] = [Status.Done, Status.Invoiced, Status.Deleted, Status.Delivered]

/** Returns whether the document belongs to another business, which has shared its link. */
export const isOthers = ({ isShared, owned, ownedSameTeam }: Project) => !!isShared && !owned && !ownedSameTeam

/** Returns whether a document may no longer be changed in place: an edit makes a new version of it. */
export function isFrozen(project: Project) {
  const { id, isTemplate, isFrozen, status, isCloningSharedToOwned } = project
  return !isCloningSharedToOwned && (!id || !!isTemplate || !!isFrozen || closed.includes(status) || isOthers(project))
}

/** Returns whether a document can still be changed after sending. Jobs, their materials and projects can, until they are finished. */
export const goesOnWhenSent = ({ typeId }: Project) => typeId === ProjectType.Project || isWork(typeId)
const finished: unknown[] = [Status.Done, Status.Ordered, Status.Delivered, Status.Invoiced]

/** Returns whether a new status freezes the document. */
export const freezesWith = (status: Project['status'], project: Project) =>
  status !== Status.Draft && (!goesOnWhenSent(project) || finished.includes(status))
