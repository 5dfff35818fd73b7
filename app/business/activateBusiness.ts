import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { workIn } from '../core/http/pageBusiness'
import { leaveRecord } from '../core/navigation/navigation'
import { mayLeave } from '../core/navigation/router'
import { freshUser } from '../core/pageState'
import { res } from '../core/texts/texts'
import { readUserProfile } from '../core/user/profile'
import BusinessSelector from './BusinessSelector.vue'
import { profileService } from './profileService'

/** The page goes on in another business, and so does whatever is opened from now on. */
export async function activateBusinessId(id: number) {
  // What is typed and not saved belongs to the former one, so its user is asked first.
  if (!await leaveRecord() || !await mayLeave()) return
  await underWait(() => profileService.selectUserBusiness(id))
  await goOnIn(id)
}

/** Without an id it is the account's current one. Its rights come first, and nothing of the former business stays in the page. */
export async function goOnIn(id?: number) {
  workIn(id)
  await underWait(readUserProfile)
  freshUser()
  await leaveRecord()
  broadcast('refresh')
  broadcast('refresh-focused')
}

export async function showBusinessSelector() {
  const id = await askDialog<number>(BusinessSelector, { title: res('SETTINGS.BUSINESS'), popupStyle: true })
  if (id) activateBusinessId(id).catch(showError)
}
