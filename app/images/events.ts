import type { StoredScrub } from './scrubService'

declare module '../core/events' {
  interface Events {
    /** Opens a picture in the drawing editor. */
    'show-image-edit': {
      /** The record of the picture. */
      project?: { name?: string | null, id?: number | string | null, shareId?: string | null } | null
      imageId: number
      scrubId?: number | null
      type?: string | null
      /** Called when the user has left the editor. Gets the saved drawing, if there was a change. */
      save?: (stored?: StoredScrub) => void
      /** Called when the editor has closed, whether the drawing was saved or not. */
      closed?: () => void
    }
  }
}
