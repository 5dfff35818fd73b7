/** Selects the text of an element and copies it. */
export function copy(element: HTMLElement) {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.select()
  else getSelection()?.selectAllChildren(element)
  // navigator.clipboard is missing in web views and on pages without https.
  document.execCommand('copy')
}
