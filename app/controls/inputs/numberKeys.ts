import { hasComma } from './decimalSign'

/** How many figures stand before and after the point. */
export interface Places { whole: number, decimals: number }

/** In 1 250 the blank parts thousands, in 5 1/2 it doesn't: that shows with the third figure behind it. */
export const unfinishedGroup = / \d{0,2}$/

/** Whether a number field takes a key. In the middle of a full number it takes figures: the user is about to delete others. */
export function fits(key: string, field: HTMLInputElement, places: Places, negative?: boolean) {
  const { value, selectionStart, selectionEnd, maxLength } = field
  const isAtEnd = selectionStart === value.length
  const rest = value.slice(0, selectionStart!) + value.slice(selectionEnd!)
  if (key === '-') return !!negative && selectionStart === 0 && !rest.includes('-')
  if (key === ' ') return hasComma() && isAtEnd && /^\d{1,3}( \d{3})*$/.test(value)
  if (key === '.') return places.decimals > 0 && !rest.includes('.') && !unfinishedGroup.test(rest)
  const [whole, decimals] = value.replace(/[- ]/g, '').split('.')
  const isFull = decimals === undefined ? whole.length >= places.whole || / \d{3}$/.test(value) : decimals.length >= places.decimals
  return /^\d$/.test(key) && !(isFull && isAtEnd) && rest.length < maxLength
}

/** Whether figures behind a refused sign belong to another number, as in 5'-6" or 3x4. A comma parts thousands, $ may stand first. */
export const endsNumber = (sign: string, before: string) => (before ? sign !== ',' : /[-−+*×x/÷'"]/i.test(sign))
