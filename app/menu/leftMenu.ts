import { analyticsService } from '../core/device/analytics'
import { pageState } from '../core/pageState'

/** The state of the menu on phones, where it slides over the page. On larger screens it is always visible. */
export const leftMenu = pageState(() => ({ isOpen: false }))

export function toggleLeftMenu() {
  leftMenu.isOpen = !leftMenu.isOpen
  if (leftMenu.isOpen) analyticsService.sendEvent('open-burger')
}

export function closeLeftMenu() {
  leftMenu.isOpen = false
}
