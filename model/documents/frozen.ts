import type { Project } from './project'
import { ProjectStatus as Status } from './projectStatus'
import { ProjectType } from './projectType'

const closed: unknown[] = [Status.Done, Status.Invoiced, Status.Deleted, Status.Delivered]

/** Whether a document may no longer be changed in place: an edit makes a new version of it. */
export function isFrozen({ id, isTemplate, isFrozen, status, isShared, owned, isCloningSharedToOwned }: Project) {
  return !isCloningSharedToOwned && (!id || !!isTemplate || !!isFrozen || closed.includes(status) || (!!isShared && !owned))
}

const tasks: unknown[] = [ProjectType.Project, ProjectType.WorkJob, ProjectType.MaterialList]
const finished = [Status.Done, Status.Ordered, Status.Delivered, Status.Invoiced]

/** Whether a new status freezes the document: of a task only one that ends it. */
export const freezesWith = (status: Status, { typeId }: Project) =>
  status !== Status.Draft && (!tasks.includes(typeId) || finished.includes(status))
