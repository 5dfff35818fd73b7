import { analyticsService } from '../core/device/analytics'
import { authPersistence } from '../core/device/authPersistence'
import { broadcast } from '../core/events'
import { pageState } from '../core/pageState'

/** The tabs of the panel, with the text keys of their titles. Their content is in HeaderContent.vue. */
export const headerTabs = {
  focus: 'QV.FOCUSED', agenda: 'MENU.AGENDA', photos: 'MENU.PHOTOS', notes: 'MENU.NOTES', feeds: 'MENU.FEEDS', location: 'MAP.MAP',
} as const
type HeaderTab = keyof typeof headerTabs

/** The state of the panel below the app bar. */
export const headerPanel = pageState(() => ({ isOpen: false, tab: 'focus' as HeaderTab }))

/** Opens the panel with the given tab, or with the one that was chosen last. */
function openHeaderPanel(tab = authPersistence.getLocationTab() as HeaderTab) {
  Object.assign(headerPanel, { isOpen: true, tab: tab in headerTabs ? tab : 'focus' })
  broadcast('refresh-focused')
  analyticsService.sendEvent('show-header-focused')
}

export function closeHeaderPanel() {
  if (!headerPanel.isOpen) return
  headerPanel.isOpen = false
  analyticsService.sendEvent('hide-header-focused')
}

export const toggleHeaderPanel = (tab?: HeaderTab) => (headerPanel.isOpen ? closeHeaderPanel() : openHeaderPanel(tab))

export function chooseHeaderTab(tab: HeaderTab) {
  headerPanel.tab = tab
  // The map isn't stored, so the panel never opens with it by itself.
  if (tab !== 'location') authPersistence.setLocationTab(tab)
  analyticsService.sendEvent('tab-header-focused', tab)
}
