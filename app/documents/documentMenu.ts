import { isEditable } from '../../model/accessRights'
import type { FloatActionItem } from '../controls/buttons/FloatActionButton.vue'
import type { MenuItem } from '../controls/buttons/menuItem'
import { hasListener } from '../core/events'
import { getUserProfile } from '../core/user/profile'
import { canWriteTemplates } from './canWriteTemplates'

// The menus of documents in short lines: entry(res('QV.COPY'), copy, isDisabled, isVisible)

export const entry = (label: string, callback: () => void, disabled?: () => boolean, visible?: () => boolean): MenuItem =>
  ({ label, callback, disabled, visible })
/** Parts two groups of entries. */
export const line: MenuItem = {}

/** One of a phone's floating button. */
export const action = (label: string, click: () => void, visible?: () => boolean): FloatActionItem => ({ label, click, visible })

/** A template of its lines, for who may change such documents and write templates. */
export const canBuildTemplate = (section: 'estimates' | 'invoices' | 'jobs') =>
  hasListener('show-template-builder') && isEditable(getUserProfile()[section]) && canWriteTemplates()
