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

/**
 * Matches a number whose thousands are separated, with or without decimals: 1,250 or 1.250.000 or 1 250,75. A second point at the end, as
 * in 2.125., doesn't show yet what the first one means.
 */
const grouped = /^(-?[1-9]\d{0,2}([., ])\d{3}(?:\2\d{3})*)((?!\2$)[.,]\d*)?$/

/**
 * Returns a number with a decimal point and no other signs: 1,250.50 becomes 1250.50, and 450,50 becomes 450.50. A single sign before three
 * digits, as in 1,250 or 1.250, starts the decimals if isDecimalKey(), or else separates thousands. Any other text stays as it is.
 */
export function plainNumber(text: string) {
  const [, whole, sign, decimals = ''] = grouped.exec(text) ?? []
  const isGrouped = whole && (decimals || whole.split(sign).length > 2 || !isDecimalKey(sign))
  return (isGrouped ? whole.replaceAll(sign, '') + decimals : text).replace(/^(-?\d*),(\d*)$/, '$1.$2')
}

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

/** Returns a text with all its numbers as plainNumber(). A point or comma after the last digit belongs to the copied sentence. */
export const withPoint = (text: string) => withoutGroupSpaces(text).replace(groupPoint, '').replace(/[\d.,]*\d/g, plainNumber)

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
