import type { StyleValue } from 'vue'

/** An entry of a drop-down menu. Its functions are asked again whenever the menu is drawn. */
export interface MenuItem {
  /** An entry without one is a line between the others. */
  label?: string
  icon?: string
  clickItem?: () => void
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
  const index = items.indexOf(document.activeElement as HTMLElement)
  const { key } = event
  const next = {
    ArrowDown: () => items[(index + 1) % items.length],
    ArrowUp: () => items.at(Math.max(index, 0) - 1),
    Home: () => items[0],
    End: () => items.at(-1),
  }[key] ?? (() => [...items.slice(index + 1), ...items].find((item) => item.innerText.trim().toLowerCase().startsWith(key.toLowerCase())))
  const item = key === ' ' || event.ctrlKey || event.metaKey ? undefined : next()
  if (!item) return
  event.preventDefault()
  item.focus()
}
