/** Whether the browser itself fits text areas to their text. Measuring them in a script costs two more layouts for each typed letter. */
const growsByItself = globalThis.CSS?.supports?.('field-sizing', 'content')

/** Makes a text area as high as its text in browsers without `field-sizing: content`. */
export function fitHeight(area: HTMLTextAreaElement) {
  if (growsByItself) return
  area.style.height = '1px'
  // scrollHeight doesn't include the borders. Without them, the text could be scrolled by their width.
  area.style.height = `${area.scrollHeight + area.offsetHeight - area.clientHeight}px`
}
