import type { TeamRole } from '../../model/accessRights'
import type { BusinessSettings } from '../../model/business'
import { http } from '../core/http/http'

export type OwnBusiness = BusinessSettings & { id?: number | null, owner?: boolean, role?: TeamRole }

/** The own business. */
export const settingsService = {
  /** Without an id while it is not described. */
  getSettings: () => http.get<OwnBusiness>('showroomsettings'),
  /** Changes the fields that come along. */
  setSettings: (settings: BusinessSettings) => http.put<OwnBusiness>('showroomsettings', settings),
}
