import type { Showroom } from '../../model/business'
import { http } from '../core/http/http'

export const showroomService = {
  /** Returns a business as its clients see it. Without an id: the user's own, or an empty record if there is none. */
  getShowroom: (id?: number | null, shareId?: string | null) => http.get<Showroom>(id ? `showroom/${id}` : 'showroom', { shareId }),
}
