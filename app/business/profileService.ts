import type { NotificationSettings } from '../../model/notifications'
import type { UserProfile } from '../../model/user'
import { http } from '../core/http/http'

type Id = string | number | null | undefined

/** The rights and notifications of members, and the businesses of the user. */
export const profileService = {
  /** Returns the profile of a member; by default the user's own in the current business. */
  getProfile: (businessId?: Id, userId?: Id) => http.get<UserProfile>('profile', { businessId, userId }),
  /** Saves the profile of the member named by `businessId` and `userId` in the record. */
  updateProfile: (profile: UserProfile) => http.put('profile', profile, { businessId: profile.businessId, userId: profile.userId }),
  getProfileNotif: (businessId: Id, userId: Id) => http.get<NotificationSettings>('profilenotif', { businessId, userId }),
  updateProfileNotif: (settings: NotificationSettings) => http.put('profilenotif', settings),
  getUserBusinesses: () => http.get<{ businesses?: { id: number }[] }>('userbusinesses'),
  selectUserBusiness: (activateBusinessId: number) => http.post('userbusiness', {}, { activateBusinessId }),
}
