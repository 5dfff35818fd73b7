/** Moves the focus to the next or previous tab, and from the last one to the first. Returns the focused tab. */
export function nextTab(event: KeyboardEvent, by: 1 | -1) {
  const tabs = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role=tab]:enabled')]
  const next = tabs.at((tabs.indexOf(document.activeElement as HTMLElement) + by) % tabs.length)!
  next.focus()
  return next
}
