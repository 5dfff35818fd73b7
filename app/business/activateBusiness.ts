import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { res } from '../core/texts/texts'
import BusinessSelector from './BusinessSelector.vue'
import { profileService } from './profileService'

/** The page goes on in another business, and so does whatever is opened from now on. */
export async function activateBusinessId(id: number) {
  await underWait(async () => {
    await profileService.selectUserBusiness(id)
  })
  broadcast('refresh')
  broadcast('refresh-focused')
}

export async function showBusinessSelector() {
  const id = await askDialog<number>(BusinessSelector, { title: res('SETTINGS.BUSINESS'), popupStyle: true })
  if (id) activateBusinessId(id).catch(showError)
}
