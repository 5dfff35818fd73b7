import type { NotificationSettings } from '../../model/notifications'
import type { UserProfile } from '../../model/user'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { changesSince } from '../core/records/changesSince'
import { res } from '../core/texts/texts'
import EditCopy from './EditCopy.vue'
import ProfileEdit from './ProfileEdit.vue'
import ProfileNotifEdit from './ProfileNotifEdit.vue'
import { profileService } from './profileService'

type Id = string | number | null | undefined
interface Whose { businessId?: Id, userId?: Id }

/** Returns a function that saves only the changed fields, to keep changes by others. Then reloads the user's own profile and rights. */
function storing<T extends Whose>(before: T, update: (record: T) => Promise<unknown>) {
  const { businessId, userId } = before
  const changes = changesSince(before)
  return async (record: T) => {
    await update({ businessId, userId, ...changes(record) } as T)
    broadcast('reload-profile')
  }
}

/** Edits what a member may do in a business. Returns the saved profile. */
export async function showProfileEdit({ businessId, userId }: Whose) {
  const profile = await underWait(() => profileService.getProfile(businessId, userId)).catch(showError)
  return profile && askDialog<UserProfile>(EditCopy, {
    title: res('MENU.PROFILE'), wide: true,
    props: {
      view: ProfileEdit, record: profile, store: storing(profile, profileService.updateProfile),
      more: { onNotifications: () => showProfileNotifEdit({ businessId, userId }) },
    },
  })
}

/** Edits the notifications of a member. Returns the saved settings. */
export async function showProfileNotifEdit({ businessId, userId }: Whose) {
  const settings = await underWait(() => profileService.getProfileNotif(businessId, userId)).catch(showError)
  if (!settings) return undefined
  const before = new Map(settings.notifs?.map(({ typeId, notif }) => [typeId, notif]))
  const update = ({ notifs, ...record }: NotificationSettings) =>
    profileService.updateProfileNotif({ ...record, notifs: notifs?.filter(({ typeId, notif }) => notif !== before.get(typeId)) })
  return askDialog<NotificationSettings>(EditCopy, {
    title: res('BD.NOTIFICATIONS'), props: { view: ProfileNotifEdit, record: settings, store: storing(settings, update) },
  })
}
