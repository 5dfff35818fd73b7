import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { switchBusiness } from '../core/http/pageBusiness'
import { leaveRecord } from '../core/navigation/navigation'
import { mayLeave } from '../core/navigation/router'
import { freshUser } from '../core/pageState'
import { res } from '../core/texts/texts'
import { readUserProfile } from '../core/user/profile'
import BusinessSelector from './BusinessSelector.vue'
import { profileService } from './profileService'

/** Switches to another business, in this page and in all pages opened later. */
export async function activateBusinessId(id: number) {
  // Unsaved changes belong to the old business: stop here if the user wants to stay and save them.
  if (!await leaveRecord() || !await mayLeave()) return
  await underWait(() => profileService.selectUserBusiness(id))
  await goOnIn(id)
}

/** Goes on in a business, by default the account's current one: loads the user's rights, clears old data and refreshes the screen. */
export async function goOnIn(id?: number) {
  switchBusiness(id)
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
