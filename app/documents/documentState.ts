import { isEditable, type AccessRight } from '../../model/accessRights'
import type { Project } from '../../model/documents/project'
import type { ProjectStatus } from '../../model/documents/projectStatus'
import { authPersistence } from '../core/device/authPersistence'
import { shell } from '../core/navigation/shell'
import type { DocumentView } from './projectBaseController'

/** What buttons and menus of a document's screen ask: whose it is, where it stands, and what the user may do. */
export function documentState(view: DocumentView) {
  /** An empty record until the document is loaded. */
  const project = () => view.project ?? {} as Project
  return {
    project,
    is: (...statuses: ProjectStatus[]) => statuses.includes(project().status!),
    /** To change it, by a section of the user's profile: hasRight(getUserProfile().jobs). What is made of it is their own: isEditable */
    hasRight: (section: AccessRight | null | undefined) => isEditable(section, project(), authPersistence.getUserId()),
    isDeleted: () => !!project().isDeleted,
    isShown: () => view.base.loaded && !project().isDeleted,
    /** The user or a colleague owns it. */
    isTeam: () => !!project().owned || !!project().ownedSameTeam,
    /** The business sees its own document; everybody else, and its preview, what the client sees. */
    isOwnerView: () => !!project().ownedSameTeam && !shell.preview,
  }
}
