import type { StoredScrub } from './scrubService'

declare module '../core/events' {
  interface Events {
    /** Opens a picture in the whole window, to be drawn on. */
    'show-image-edit': {
      /** Whose picture it is. */
      project?: { name?: string | null, id?: number | string | null, shareId?: string | null } | null
      imageId: number
      scrubId?: number | null
      type?: string | null
      /** The user has left it; gets the drawing when there was something to store. */
      save?: (stored?: StoredScrub) => void
      /** It is closed, in whatever way. */
      closed?: () => void
    }
  }
}
