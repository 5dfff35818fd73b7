/** How many digits a number may have before and after the point. */
export interface Places { whole: number, decimals: number }

/**
 * Matches the end of a typed text that can't be interpreted yet. After a space, only a third digit makes thousands: 1 250, but not 5 1/2.
 * The third decimal of an amount only counts if the text goes on with a comma: 1.250,75.
 */
export const unfinished = ({ decimals }: Places) => (decimals === 2 ? /( \d{0,2}|(?<=^-?[1-9]\d{0,2}\.\d\d)\d)$/ : / \d{0,2}$/)

/** Returns whether the point in the text separates thousands, as in 1.250, so that the next sign starts the decimals. */
export const endsThousands = (before: string, { whole }: Places) => /^-?[1-9]\d{0,2}\.\d{3}$/.test(before) && before.replace(/\D/g, '').length <= whole

/** Returns whether a typed comma may separate thousands. If so, the next keys decide: 12,750 or 12,75. If not, it starts the decimals. */
export function partsThousands(before: string, after: string, places: Places) {
  const figures = before.replace(/\D/g, '').length
  return /^-?[1-9]\d{0,2}(,\d{3})*$/.test(before) && /^(\d{3}(?!\d)|$)/.test(after) && figures + 3 <= places.whole
}

/**
 * Returns whether a number field accepts a key. In the middle of a full number, it accepts digits, because the user may delete others next.
 */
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

/**
 * Returns whether digits after a refused sign belong to another number, as in 5'-6" or 3x4. A sign such as $ before the number is ignored.
 */
export const endsNumber = (sign: string, before: string) => !!before || /[-−+*×x/÷'"]/i.test(sign)
