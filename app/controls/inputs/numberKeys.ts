/** How many figures stand before and after the point. */
export interface Places { whole: number, decimals: number }

/**
 * What counts only with more behind it. In 1 250 the blank parts thousands, in 5 1/2 it doesn't: that shows with the third figure.
 * The third decimal of an amount belongs to thousands once it goes on as 1.250,75.
 */
export const unfinished = ({ decimals }: Places) => (decimals === 2 ? /( \d{0,2}|(?<=^-?[1-9]\d{0,2}\.\d\d)\d)$/ : / \d{0,2}$/)

/** Whether thousands are parted by the point before, so that the next sign parts the decimals. */
export const endsThousands = (before: string, { whole }: Places) => /^-?[1-9]\d{0,2}\.\d{3}$/.test(before) && before.replace(/\D/g, '').length <= whole

/** A comma parts thousands, or the decimals of 12,75: that shows with what is typed behind it. Elsewhere it can only be a point. */
export function partsThousands(before: string, after: string, places: Places) {
  const figures = before.replace(/\D/g, '').length
  return /^-?[1-9]\d{0,2}(,\d{3})*$/.test(before) && /^(\d{3}(?!\d)|$)/.test(after) && figures + 3 <= places.whole
}

/** Whether a number field takes a key. In the middle of a full number it takes figures: the user is about to delete others. */
export function fits(key: string, field: HTMLInputElement, places: Places, negative?: boolean) {
  const { value, selectionStart, selectionEnd, maxLength } = field
  const isAtEnd = selectionStart === value.length
  const rest = value.slice(0, selectionStart!) + value.slice(selectionEnd!)
  if (key === '-') return !!negative && selectionStart === 0 && !rest.includes('-')
  if (key === ' ') return isAtEnd && /^-?\d{1,3}( \d{3})*$/.test(value)
  if (key === ',') return true
  if (key === '.') return places.decimals > 0 && !rest.includes('.') && !/[ ,]\d{0,2}$/.test(rest)
  const [whole, decimals] = value.replace(/\.(\d+),/, '$1.').replace(/[-, ]/g, '').split('.')
  const isFull = decimals === undefined ? whole.length >= places.whole || /[ ,]\d{3}$/.test(value) : decimals.length >= places.decimals && !unfinished(places).test(value + key)
  return /^\d$/.test(key) && !(isFull && isAtEnd) && rest.length < maxLength
}

/** Whether figures behind a refused sign belong to another number, as in 5'-6" or 3x4; $ may stand first. */
export const endsNumber = (sign: string, before: string) => !!before || /[-−+*×x/÷'"]/i.test(sign)
