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
/** Whoever comes back from a question goes on in the forum. */
const shown = pageState(() => ({ tab: 'manual' as Tab }))

/** The ways to get help: support chat, manual and forum. */
export function helpHomeController() {
  useScreen({ title: 'MENU.HELP', back: backHome })
  // Only the forum has pages with addresses of their own.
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
