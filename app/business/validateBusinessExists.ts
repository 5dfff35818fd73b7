import { handleError } from '../core/dialogs/errors'
import { alert } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'
import { settingsService } from './settingsService'

/** Acts once the business is described: others see who asks. */
export async function validateBusinessExists(action: () => unknown) {
  const settings = await underWait(() => settingsService.getSettings()).catch(handleError)
  if (settings?.id) action()
  else await alert({ msg: res('SETTINGS.FILLINBUSINESS') })
}
