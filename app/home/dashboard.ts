import { isEditable } from '../../model/accessRights'
import type { DashboardPanel } from '../../model/home'
import { analyticsService } from '../core/device/analytics'
import { hasListener, raise } from '../core/events'
import { getUserProfile } from '../core/user/profile'
import { findText } from '../core/texts/texts'

export const titleOf = ({ titleRes, title }: DashboardPanel) => (titleRes && findText(titleRes)) || title

/** Rights needed for tiles that create something. */
const rights = {
  'new-estimate': 'estimates', 'new-invoice': 'invoices', 'new-timesheet': 'timesheet', 'new-schedule': 'agenda', 'new-expense': 'expenses',
  'new-job': 'jobs',
  'aside-new-estimate': 'estimates', 'aside-new-invoice': 'invoices', 'aside-new-job': 'jobs',
} as const
const mayMake = (action: string) => !(action in rights) || isEditable(getUserProfile()[rights[action as keyof typeof rights]])

/** Returns whether to draw a panel: somebody must handle its event, and the user must have the right. Rows need at least one such tile. */
export const isUsable = ({ action, items }: DashboardPanel): boolean =>
  (items ? items.some(isUsable) : !action || (hasListener(action) && mayMake(action)))

export function openPanel({ action, options }: DashboardPanel, payload: object | undefined = options) {
  if (!action) return
  raise(action, payload)
  analyticsService.sendEvent('dashboard', action, options?.projectId ? `projectId=${options.projectId}` : undefined)
}
