/** Returns the text of HTML markup. DOMParser runs no scripts and loads no pictures. */
export const stripHtmlTags = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body.textContent ?? ''

/** Returns the text of HTML markup in one line, cut with "..." if it is longer than the maximum. */
export function htmlToString(markup: string, maximum = Infinity) {
  const text = stripHtmlTags(markup).replace(/(\r\n|\n|\r)\1/g, '$1').replace(/\r\n|\n|\r/g, ' ')
  return text.length > maximum ? `${text.slice(0, maximum)}...` : text
}
