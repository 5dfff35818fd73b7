/** Selects the text of an element and copies it; `copied` runs when the browser allowed it. */
export function copy(target: HTMLElement | string, copied?: () => void) {
  const element = typeof target === 'string' ? document.querySelector<HTMLElement>(target) : target
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.select()
  else if (element) getSelection()?.selectAllChildren(element)
  // The newer clipboard is missing in web views and on sites without https.
  if (element && document.execCommand('copy')) copied?.()
}
