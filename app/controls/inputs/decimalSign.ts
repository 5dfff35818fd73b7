import { fixNumeric } from '../../../model/measures/numbers'
import { language } from '../../core/texts/texts'

const ofDevice = (1.5).toLocaleString().charAt(1)

/**
 * Returns whether a comma is the decimal sign and a space separates thousands. True in French, and if the device's own locale uses a comma,
 * because its number keys may have no point.
 */
export const hasComma = () => language.value === 'fr' || ofDevice === ','

/** Returns whether a key starts the decimals. */
export const isDecimalKey = (key: string) => key === '.' || (key === ',' && hasComma())

/** A point that separates thousands, as what follows the number shows: 1.250,- and 1.250 € */
const groupPoint = /(?<=(?<![\d.,])[1-9]\d{0,2})\.(?=\d{3}(,(?!\d)|\s?€))/g

/**
 * Removes the spaces that separate thousands: 1 250,50. A normal space only counts as separator if a comma starts the decimals: else it can
 * stand between two numbers.
 */
export function withoutGroupSpaces(text: string) {
  const isPlain = !hasComma() && !/,\d\d?(?!\d)/.test(text)
  return text.replace(/(?<=\d)[ \u00a0\u2009\u202f](?=\d{3}(?![\d/]))/g, (sign) => (isPlain && sign === ' ' ? sign : ''))
}

/**
 * Returns a text whose numbers have a decimal point: 450,50 becomes 450.50, and if hasComma(), 1,250 becomes 1.250, else it means 1250.
 * If a number has both signs, the last one starts the decimals: 1.234,50. A sign that occurs twice separates thousands: 1.250.000.
 * A point or comma after the last digit belongs to the copied sentence, not to the number.
 */
export const withPoint = (text: string) => withoutGroupSpaces(text).replace(groupPoint, '').replace(/[\d.,]*\d/g, (number) => {
  if (/\..*,/.test(number) || /^\d{1,3}(\.\d{3}){2,}$/.test(number)) return number.replaceAll('.', '').replace(',', '.')
  if (number.includes('.') || /^\d{1,3}(,\d{3}){2,}$/.test(number)) return number
  if (/,\d{1,2}$/.test(number)) return number.replace(/,(?=\d+$)/, '.')
  return hasComma() || /^(0,\d+|\d+,\d{4,})$/.test(number) ? number.replace(',', '.') : number
})

/**
 * Returns the number in a text: null if there is none, undefined if there are several, as in 5'-6", 5½ or 100/4. Thousands may also be
 * separated as in 1'250.
 */
export function oneNumber(text: string) {
  const numbers = withPoint(text.replace(/(?<=\d)['’](?=\d{3}(?!\d))/g, '')).match(/([-−]\s?)?[^\w\s.,]?[.,]*\d[\d.,]*/g) ?? ['']
  if (numbers.length > 1 || /[¼-¾⅐-⅞]/.test(text)) return undefined
  const value = fixNumeric(numbers[0])
  return value && /^[-−]/.test(numbers[0]) ? -value : value
}
