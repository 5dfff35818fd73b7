import { isEditable } from '../../model/accessRights'
import type { FloatActionItem } from '../controls/buttons/FloatActionButton.vue'
import type { MenuItem } from '../controls/buttons/menuItem'
import { hasListener } from '../core/events'
import { getUserProfile } from '../core/user/profile'
import { canWriteTemplates } from './canWriteTemplates'

/** Short form for menu entries: entry(res('QV.COPY'), copy, isDisabled, isVisible) */
export const entry = (label: string, callback: () => void, disabled?: () => boolean, visible?: () => boolean): MenuItem =>
  ({ label, callback, disabled, visible })
/** Separator between two groups of menu entries. */
export const line: MenuItem = {}

/** Short form for entries of the floating button on phones. */
export const action = (label: string, click: () => void, visible?: () => boolean): FloatActionItem => ({ label, click, visible })

/** Returns whether the user may make a template from the lines of a document of this section. */
export const canBuildTemplate = (section: 'estimates' | 'invoices' | 'jobs') =>
  hasListener('show-template-builder') && isEditable(getUserProfile()[section]) && canWriteTemplates()
