import type { Attachment } from '../../model/attachment'

declare module '../core/events' {
  interface Events {
    /** Photos were added or deleted. */
    'photos/refresh': void
    /** Opens the viewer, which shows pictures and films one at a time. */
    'show-picture-viewer': {
      pictures: Attachment[]
      /** The index of the picture to show first. */
      visibleIndex?: number
      /** The record of the pictures. */
      project?: { id?: number | string | null, shareId?: string | null } | null
      /** Called when the user deletes the shown picture. Without it, the viewer has no delete button. */
      onDelete?: () => void
    }
  }
}
