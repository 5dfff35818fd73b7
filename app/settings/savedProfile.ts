import type { UserProfile } from '../../model/user'
import { profileService } from '../business/profileService'
import { broadcast } from '../core/events'
import { getUserProfile } from '../core/user/profile'
import { savedPage } from './pageLoad'

/** A page that edits the profile of the user in the current business. */
export function savedProfile(back: () => void) {
  const { businessId, userId } = getUserProfile()
  return savedPage<UserProfile>({
    load: () => profileService.getProfile(businessId, userId),
    async store(changes) {
      await profileService.updateProfile({ ...changes, businessId, userId })
      broadcast('reload-profile')
      return undefined
    },
    back,
  })
}
