import type { StyleValue } from 'vue'
import type { IconName } from '../../core/Icon.vue'

/** An entry of a drop-down menu. Its functions are called again each time the menu is rendered. */
export interface MenuItem {
  /** An entry without a label is a separator. */
  label?: string
  icon?: IconName
  callback?: () => void
  visible?: () => boolean
  disabled?: () => boolean
  selected?: () => boolean
  getClass?: () => Record<string, boolean>
  getStyle?: () => StyleValue
  /** Style of a small block before the label, such as a colour. */
  getIconStyle?: () => StyleValue
}

function isVisible({ visible }: MenuItem) {
  try {
    return visible?.() !== false
  } catch {
    return false
  }
}

/** Returns the visible entries. Separators at the start, at the end or next to each other are left out. */
export function shownItems(items: MenuItem[] = []) {
  const visible = items.filter(isVisible)
  const parted = visible.filter(({ label }, index) => label || visible[index - 1]?.label)
  return parted.at(-1)?.label ? parted : parted.slice(0, -1)
}

/** Moves the focus in a menu by arrow keys, Home, End and the first letter of an entry. */
export function moveInMenu(event: KeyboardEvent) {
  const items = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role^=menuitem]:enabled')]
    // Some entries are visible on phones only.
    .filter(({ offsetWidth }) => offsetWidth)
  const index = items.indexOf(document.activeElement as HTMLElement)
  const key = event.key.toLowerCase()
  const places: Record<string, number> = { arrowdown: (index + 1) % items.length, arrowup: Math.max(index, 0) - 1, home: 0, end: -1 }
  const next = key in places
    ? items.at(places[key])
    : [...items.slice(index + 1), ...items].find((item) => key.length === 1 && item.innerText.trim().toLowerCase().startsWith(key))
  if (!next) return
  event.preventDefault()
  next.focus()
}
