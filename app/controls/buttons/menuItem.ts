import type { StyleValue } from 'vue'
import type { IconName } from '../../core/Icon.vue'

/** An entry of a drop-down menu. Its functions are asked again whenever the menu is drawn. */
export interface MenuItem {
  /** An entry without one is a line between the others. */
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

/** The entries to show; a line only where it parts two of them. */
export function shownItems(items: MenuItem[] = []) {
  const visible = items.filter(isVisible)
  const parted = visible.filter(({ label }, index) => label || visible[index - 1]?.label)
  return parted.at(-1)?.label ? parted : parted.slice(0, -1)
}

/** Arrow keys, Home, End and first letters move the focus in a menu. */
export function moveInMenu(event: KeyboardEvent) {
  const items = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role^=menuitem]:enabled')]
    // Some stand there for phones alone.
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
