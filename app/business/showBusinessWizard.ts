import { askDialog } from '../core/dialogs/dialogs'
import { broadcast } from '../core/events'
import { res } from '../core/texts/texts'
import type { WizardOptions } from './businessWizardController'
import { joinTeam } from './joinTeam'
import BusinessWizard from './BusinessWizard.vue'

declare module '../core/events' {
  interface Events { 'show-business-wizard': WizardOptions | undefined }
}

/** Opens the wizard. After that, all screens load their data again. */
export async function showBusinessWizard(options: WizardOptions = {}) {
  // A user who joins the team of another business doesn't need to describe one.
  if (options.ignoreIfBusinessExists && await joinTeam()) return
  await askDialog(BusinessWizard, { title: res('SETTINGS.BUSINESSINFO'), medium: true, scrollOff: true, props: { options } })
  broadcast('refresh')
}
