import { pageState } from '../../core/pageState'

/** Returns whether maps show pictures with streets. As long as they don't, maps label the towns themselves. */
export const mapPictures = pageState(() => ({ areSeen: false }))
