import type { UserProfile } from '../../model/user'
import { profileService } from '../business/profileService'
import { broadcast } from '../core/events'
import { getUserProfile } from '../core/user/profile'
import { savedPage } from './pageLoad'

/** A page that edits the profile of the user in the current business; `more` loads what else it shows. */
export function savedProfile(back: () => void, more?: () => Promise<void>) {
  const { businessId, userId } = getUserProfile()
  return savedPage<UserProfile>({
    async load() {
      const [profile] = await Promise.all([profileService.getProfile(businessId, userId), more?.()])
      return profile
    },
    async store(changes) {
      await profileService.updateProfile({ ...changes, businessId, userId })
      broadcast('reload-profile')
      return undefined
    },
    back,
  })
}
