/** Whoever measures it lays it out twice for each letter, and with it what stands beside it. */
const growsByItself = globalThis.CSS?.supports?.('field-sizing', 'content')

/** Makes a text area as high as its text where `field-sizing: content` is not known. */
export function fitHeight(area: HTMLTextAreaElement) {
  if (growsByItself) return
  area.style.height = '1px'
  // Without its edges it would scroll by their width.
  area.style.height = `${area.scrollHeight + area.offsetHeight - area.clientHeight}px`
}
