import type { TeamRole } from '../../model/accessRights'
import type { BusinessSettings } from '../../model/business'
import type { Banner } from '../../model/places/banner'
import { http } from '../core/http/http'

export type OwnBusiness = BusinessSettings & {
  id?: number | null, owner?: boolean, role?: TeamRole
  /** The form template with which visitors write to the business. */
  leadsForm?: string
  /** The business is linked to the accounting service. */
  quickbookConfigured?: boolean | null
}

interface SavingFlags {
  /** Creates an additional business instead of changing the current one. */
  createNew?: boolean
  editOnly?: boolean
  requestKey?: string
}

/** The businesses of the user. */
export const settingsService = {
  /** Returns a business, by default the current one. The record has no `id` until the business is described. */
  getSettings: (businessId?: number | null) => http.get<OwnBusiness>(businessId ? `showroomsettings/${businessId}` : 'showroomsettings'),
  /** Changes only the given fields. `id` names the business; by default the current one. */
  setSettings: (settings: OwnBusiness, flags?: SavingFlags) => http.put<OwnBusiness>('showroomsettings', settings, flags),
  deleteSettings: (businessId: number) => http.delete(`showroomsettings/${businessId}`),

  /** Searches the public directory. */
  findBanner: (query: object) => http.get<{ total: number, items: Banner[] }>('banner', query),
}
