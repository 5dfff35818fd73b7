import { watch } from 'vue'
import { analyticsService } from '../core/device/analytics'
import { addressParams } from '../core/navigation/addressParams'
import { backHome, navigateTo } from '../core/navigation/navigation'
import { hasScreen } from '../core/navigation/router'
import { useScreen } from '../core/navigation/screen'
import { pageState } from '../core/pageState'
import { pagedList } from '../core/records/pagedList'
import { validateLogin } from '../core/user/signedIn'
import { helpTableOfContents } from './guidePages'
import { helpService } from './helpService'

const tabs = { manual: 'HELP.MANUAL', forum: 'HELP.FORUM' } as const
type Tab = keyof typeof tabs
/** The open tab, which is shown again when the user comes back from a question. */
const shown = pageState(() => ({ tab: 'manual' as Tab }))

/** Controller of the help screen: support chat, manual and forum. */
export function helpHomeController() {
  useScreen({ title: 'MENU.HELP', back: backHome })
  // The address contains `skip` only for further pages of the forum.
  if (addressParams().skip) shown.tab = 'forum'
  const list = pagedList('questions', helpService.getQuestions)
  watch(() => list.search, (text) => { if (text) analyticsService.sendEvent('help', `search=${text}`) })

  return {
    tabs, shown, list,
    sections: helpTableOfContents.sections(),
    toggleTab(tab: Tab) {
      shown.tab = tab
      analyticsService.sendEvent('help-tab', tab)
    },
    postAQuestion: () => validateLogin(() => navigateTo('/post-question'), { returnUrl: '/post-question' }),
    legal: ([['/termsofuse', 'QV.TERMOFUSE'], ['/policy', 'QV.POLICY'], ['/about', 'QV.ABOUT']] as const)
      .filter(([address]) => hasScreen(address)),
  }
}
