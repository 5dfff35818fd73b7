import type { UserProfile } from '../../model/user'
import { profileService } from '../business/profileService'
import { broadcast } from '../core/events'
import { savedPage } from './pageLoad'

/** Loads a settings page that edits the user's profile in the current business. */
export const savedProfile = (back: () => void) => savedPage<UserProfile>({
  load: () => profileService.getProfile(),
  async store(changes) {
    await profileService.updateProfile(changes)
    broadcast('reload-profile')
    return undefined
  },
  back,
})
