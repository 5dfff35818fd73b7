import { pageState } from '../../core/pageState'

/** Whether maps show streets. Until the first picture comes, and where none does, they name the towns themselves. */
export const mapPictures = pageState(() => ({ areSeen: false }))
