import { analyticsService } from '../core/device/analytics'
import { pageState } from '../core/pageState'

/** The menu that slides over the page of a phone; on a desk it always stands beside it. */
export const leftMenu = pageState(() => ({ isOpen: false }))

export function toggleLeftMenu() {
  leftMenu.isOpen = !leftMenu.isOpen
  if (leftMenu.isOpen) analyticsService.sendEvent('open-burger')
}

export function closeLeftMenu() {
  leftMenu.isOpen = false
}
