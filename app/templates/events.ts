import type { Project } from '../../model/documents/project'
import type { ProjectStatus } from '../../model/documents/projectStatus'

/** What the button of a form asks for. */
interface ActionOptions { status?: ProjectStatus | number | null, projectId?: Project['id'] }

declare module '../core/events' {
  interface Events {
    /** A template stands in its dialog: the name of the new element takes the focus. */
    'template-loaded': void
    /** A button of a form moves the document on, to In Progress or Done. */
    'change-projectstatus': ActionOptions
    /** A button of a form asks businesses for a proposal. */
    'send-bid-request': ActionOptions & { project?: Project | null }
  }
}
