import type { FloatActionItem } from '../controls/buttons/FloatActionButton.vue'
import type { MenuItem } from '../controls/buttons/menuItem'

// The menus of documents in short lines: entry(res('QV.COPY'), copy, isDisabled, isVisible)

export const entry = (label: string, callback: () => void, disabled?: () => boolean, visible?: () => boolean): MenuItem =>
  ({ label, callback, disabled, visible })
/** Parts two groups of entries. */
export const line: MenuItem = {}

/** One of a phone's floating button. */
export const action = (label: string, click: () => void, visible?: () => boolean): FloatActionItem => ({ label, click, visible })
