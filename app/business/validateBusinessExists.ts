import { handleError } from '../core/dialogs/errors'
import { alert } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'
import { settingsService } from './settingsService'

/** Runs an action only if the business is described, because others will see who it comes from. Otherwise asks the user to describe it. */
export async function validateBusinessExists(action: () => unknown) {
  const settings = await underWait(() => settingsService.getSettings()).catch(handleError)
  if (settings?.id) action()
  else await alert({ msg: res('SETTINGS.FILLINBUSINESS') })
}
