import type { TeamRole } from '../../model/accessRights'
import type { BusinessSettings } from '../../model/business'
import type { Banner } from '../../model/places/banner'
import { http } from '../core/http/http'

export type OwnBusiness = BusinessSettings & {
  id?: number | null, owner?: boolean, role?: TeamRole
  /** The form template by which visitors write to it. */
  leadsForm?: string
  /** Its documents go to accounting. */
  quickbookConfigured?: boolean | null
}

interface SavingFlags {
  /** One more business, whatever the page works in. */
  createNew?: boolean
  editOnly?: boolean
  requestKey?: string
}

/** The businesses of the user. */
export const settingsService = {
  /** The one in which the page works, unless another is named; without an id while it is not described. */
  getSettings: (businessId?: number | null) => http.get<OwnBusiness>(businessId ? `showroomsettings/${businessId}` : 'showroomsettings'),
  /** Changes the fields that come along, of the business that they name. */
  setSettings: (settings: OwnBusiness, flags?: SavingFlags) => http.put<OwnBusiness>('showroomsettings', settings, flags),
  deleteSettings: (businessId: number) => http.delete(`showroomsettings/${businessId}`),

  /** In the public directory. */
  findBanner: (query: object) => http.get<{ total: number, items: Banner[] }>('banner', query),
}
