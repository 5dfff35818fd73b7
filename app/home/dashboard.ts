import type { DashboardPanel } from '../../model/home'
import { analyticsService } from '../core/device/analytics'
import { hasListener, raise } from '../core/events'
import { findText } from '../core/texts/texts'

export const titleOf = ({ titleRes, title }: DashboardPanel) => (titleRes && findText(titleRes)) || title

/** Whether a panel is worth drawing: a tile whose event nobody answers is not, nor is a row without tiles. */
export const isOfUse = ({ action, items }: DashboardPanel): boolean =>
  (items ? items.some(isOfUse) : !action || hasListener(action))

export function openPanel({ action, options }: DashboardPanel, payload: object | undefined = options) {
  if (!action) return
  raise(action, payload)
  analyticsService.sendEvent('dashboard', action, options?.projectId ? `projectId=${options.projectId}` : undefined)
}
