/** Selects the text of an element and copies it. */
export function copy(element: HTMLElement) {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.select()
  else getSelection()?.selectAllChildren(element)
  // The newer clipboard is missing in web views and on sites without https.
  document.execCommand('copy')
}
