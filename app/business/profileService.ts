import type { NotificationSettings } from '../../model/notifications'
import type { UserProfile } from '../../model/user'
import { http } from '../core/http/http'

type Id = string | number | null | undefined

/** What members may do in a business and want to be told, and the businesses of the user. */
export const profileService = {
  /** Without ids that of the user where the page works. */
  getProfile: (businessId?: Id, userId?: Id) => http.get<UserProfile>('profile', { businessId, userId }),
  /** The record names whose it is. */
  updateProfile: (profile: UserProfile) => http.put('profile', profile, { businessId: profile.businessId, userId: profile.userId }),
  getProfileNotif: (businessId: Id, userId: Id) => http.get<NotificationSettings>('profilenotif', { businessId, userId }),
  updateProfileNotif: (settings: NotificationSettings) => http.put('profilenotif', settings),
  getUserBusinesses: () => http.get<{ businesses?: { id: number }[] }>('userbusinesses'),
  selectUserBusiness: (activateBusinessId: number) => http.post('userbusiness', {}, { activateBusinessId }),
}
