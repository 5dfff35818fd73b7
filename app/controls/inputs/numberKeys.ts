import { hasComma } from './decimalSign'

/** How many figures stand before and after the point. */
export interface Places { whole: number, decimals: number }

/** In 1 250 the blank parts thousands, in 5 1/2 it doesn't: that shows with the third figure behind it. */
export const unfinishedGroup = / \d{0,2}$/

/** A comma parts thousands, or the decimals of 12,75: that shows with what is typed behind it. Elsewhere it can only be a point. */
export function partsThousands(before: string, after: string, places: Places) {
  const figures = before.replace(/\D/g, '').length
  return /^-?\d{1,3}(,\d{3})*$/.test(before) && /^(\d{3}(?!\d)|$)/.test(after) && figures + 3 <= places.whole
}

/** Whether a number field takes a key. In the middle of a full number it takes figures: the user is about to delete others. */
export function fits(key: string, field: HTMLInputElement, places: Places, negative?: boolean) {
  const { value, selectionStart, selectionEnd, maxLength } = field
  const isAtEnd = selectionStart === value.length
  const rest = value.slice(0, selectionStart!) + value.slice(selectionEnd!)
  if (key === '-') return !!negative && selectionStart === 0 && !rest.includes('-')
  if (key === ' ') return hasComma() && isAtEnd && /^\d{1,3}( \d{3})*$/.test(value)
  if (key === ',') return true
  if (key === '.') return places.decimals > 0 && !rest.includes('.') && !/[ ,]\d{0,2}$/.test(rest)
  const [whole, decimals] = value.replace(/[-, ]/g, '').split('.')
  const isFull = decimals === undefined ? whole.length >= places.whole || /[ ,]\d{3}$/.test(value) : decimals.length >= places.decimals
  return /^\d$/.test(key) && !(isFull && isAtEnd) && rest.length < maxLength
}

/** Whether figures behind a refused sign belong to another number, as in 5'-6" or 3x4; $ may stand first. */
export const endsNumber = (sign: string, before: string) => !!before || /[-−+*×x/÷'"]/i.test(sign)
