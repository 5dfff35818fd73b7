import { askDialog } from '../core/dialogs/dialogs'
import { broadcast } from '../core/events'
import { res } from '../core/texts/texts'
import type { WizardOptions } from './businessWizardController'
import { joinTeam } from './joinTeam'
import BusinessWizard from './BusinessWizard.vue'

declare module '../core/events' {
  interface Events { 'show-business-wizard': WizardOptions | undefined }
}

/** Screens read anew what was described meanwhile. */
export async function showBusinessWizard(options: WizardOptions = {}) {
  // Who works for somebody else has no business to describe.
  if (options.ignoreIfBusinessExists && await joinTeam()) return
  await askDialog(BusinessWizard, { title: res('SETTINGS.BUSINESSINFO'), medium: true, scrollOff: true, props: { options } })
  broadcast('refresh')
}
