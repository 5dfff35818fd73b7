/** Arrow keys go from tab to tab, round and round. Moves the focus and answers the tab that has it now. */
export function nextTab(event: KeyboardEvent, by: 1 | -1) {
  const tabs = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role=tab]:enabled')]
  const next = tabs.at((tabs.indexOf(document.activeElement as HTMLElement) + by) % tabs.length)!
  next.focus()
  return next
}
