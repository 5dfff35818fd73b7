import type { Project } from '../../model/documents/project'
import type { ProjectStatus } from '../../model/documents/projectStatus'

/** Options of a button in a form. */
interface ActionOptions { status?: ProjectStatus | number | null, projectId?: Project['id'] }

declare module '../core/events' {
  interface Events {
    /** A template was opened in its dialog: the name field of the new element takes the focus. */
    'template-loaded': void
    /** A button in a form sets the status of the document to In Progress or Done. */
    'change-projectstatus': ActionOptions
    /** A button in a form requests a proposal from businesses. */
    'send-bid-request': ActionOptions & { project?: Project | null }
  }
}
