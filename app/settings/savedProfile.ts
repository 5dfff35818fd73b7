import type { UserProfile } from '../../model/user'
import { profileService } from '../business/profileService'
import { broadcast } from '../core/events'
import { savedPage } from './pageLoad'

/** A page that edits the profile of the user in the current business; `more` loads what else it shows. */
export function savedProfile(back: () => void, more?: () => Promise<void>) {
  return savedPage<UserProfile>({
    async load() {
      const [profile] = await Promise.all([profileService.getProfile(), more?.()])
      return profile
    },
    async store(changes) {
      await profileService.updateProfile(changes)
      broadcast('reload-profile')
      return undefined
    },
    back,
  })
}
