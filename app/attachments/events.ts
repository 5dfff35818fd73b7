import type { Attachment } from '../../model/attachment'

declare module '../core/events' {
  interface Events {
    /** Photos were added or deleted. */
    'photos/refresh': void
    /** Shows pictures and films one by one over everything else. */
    'show-picture-viewer': {
      pictures: Attachment[]
      /** The first one to show. */
      visibleIndex?: number
      /** The record that they belong to. */
      project?: { id?: number | string | null, shareId?: string | null } | null
      /** The user deletes the one that is shown. */
      onDelete?: () => void
    }
  }
}
