import { isEditable, type AccessRight } from '../../model/accessRights'
import type { Project } from '../../model/documents/project'
import type { ProjectStatus } from '../../model/documents/projectStatus'
import { authPersistence } from '../core/device/authPersistence'
import { shell } from '../core/navigation/shell'
import type { DocumentView } from './projectBaseController'

/** Answers questions of buttons and menus on a document's screen: who owns it, which status it has, and what the user may do. */
export function documentState(view: DocumentView) {
  /** Returns the document, or an empty record until it is loaded. */
  const project = () => view.project ?? {} as Project
  return {
    project,
    is: (...statuses: ProjectStatus[]) => statuses.includes(project().status!),
    /**
     * Returns whether the user may change this document: hasRight(getUserProfile().jobs). For new documents made from it, use isEditable().
     */
    hasRight: (section: AccessRight | null | undefined) => isEditable(section, project(), authPersistence.getUserId()),
    isDeleted: () => !!project().isDeleted,
    isShown: () => view.base.loaded && !project().isDeleted,
    /** Returns whether the user or a colleague owns the document. */
    isTeam: () => !!project().owned || !!project().ownedSameTeam,
    /** Returns whether to show the view of the business. Clients and other businesses get the client's view, and so does the preview. */
    isOwnerView: () => !!project().ownedSameTeam && !shell.preview,
  }
}
