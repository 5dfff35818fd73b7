import type { UserProfile } from '../../model/user'
import { profileService } from '../business/profileService'
import { broadcast } from '../core/events'
import { savedPage } from './pageLoad'

/** Loads a settings page that edits the user's profile in the current business; `more` loads what else the page shows. */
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
