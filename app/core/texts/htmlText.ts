/** The text of markup. It is parsed as a document of its own: no script runs and no picture loads. */
export const stripHtmlTags = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body.textContent ?? ''

/** The text in one line, cut with "..." when it is longer than the maximum. */
export function htmlToString(markup: string, maximum = Infinity) {
  const text = stripHtmlTags(markup).replace(/(\r\n|\n|\r)\1/g, '$1').replace(/\r\n|\n|\r/g, ' ')
  return text.length > maximum ? `${text.slice(0, maximum)}...` : text
}
