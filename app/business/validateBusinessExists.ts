import { handleError } from '../core/dialogs/errors'
import { confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { res } from '../core/texts/texts'
import { settingsService } from './settingsService'

/** Runs an action only if the business is described, because others will see who it comes from. Otherwise offers to describe it. */
export async function validateBusinessExists(action: () => unknown) {
  const settings = await underWait(() => settingsService.getSettings()).catch(handleError)
  if (settings?.id) return action()
  const asked = { caption: res('BD'), msg: res('SETTINGS.FILLINBUSINESS'), yesText: 'SETTINGS.BUSINESSINFO', noText: 'QV.CANCEL', yesIsSafe: true }
  if (await confirm(asked)) broadcast('show-business-wizard')
}
