import { fixNumeric } from '../../../model/measures/numbers'
import { language } from '../../core/texts/texts'

const ofDevice = (1.5).toLocaleString().charAt(1)

/**
 * Whether a comma parts the decimals, and a blank the thousands: for who writes French, and where this device is at home, whose number keys
 * may have no point.
 */
export const hasComma = () => language.value === 'fr' || ofDevice === ','

/** Whether a key begins the decimals. */
export const isDecimalKey = (key: string) => key === '.' || (key === ',' && hasComma())

/**
 * A typed or pasted text with the point of our numbers: 1,5 is 1.5 where a comma parts the decimals, and 450,50 has no thousands
 * anywhere. Of two kinds of signs the last one parts the decimals, one that comes again parts thousands: 1.234,50 and 1.250.000. What
 * stands behind the last figure belongs to the sentence that the number was copied from.
 */
export const withPoint = (text: string) => text.replace(/[\d.,]*\d/g, (number) => {
  if (/\..*,/.test(number) || /^\d{1,3}(\.\d{3}){2,}$/.test(number)) return number.replaceAll('.', '').replace(',', '.')
  if (number.includes('.') || /^\d{1,3}(,\d{3}){2,}$/.test(number)) return number
  if (/,\d{1,2}$/.test(number)) return number.replace(/,(?=\d+$)/, '.')
  return hasComma() || /^(0,\d+|\d+,\d{4,})$/.test(number) ? number.replace(',', '.') : number
})

/**
 * The one number of a text: null without any, undefined where there are several, as in 5'-6", 5½ or 100/4. Thousands may be parted as in
 * 1'250; a plain blank could stand between two numbers, unless a comma parts the decimals.
 */
export function oneNumber(text: string) {
  const isPlain = !hasComma() && !/,\d\d?(?!\d)/.test(text)
  const whole = text.replace(/(?<=\d)[ '’\u00a0\u2009\u202f](?=\d{3}(?!\d))/g, (sign) => (isPlain && sign === ' ' ? sign : ''))
  const numbers = withPoint(whole).match(/([-−]\s?)?[^\w\s.,]?[.,]*\d[\d.,]*/g) ?? ['']
  if (numbers.length > 1 || /[¼-¾⅐-⅞]/.test(text)) return undefined
  const value = fixNumeric(numbers[0])
  return value && /^[-−]/.test(numbers[0]) ? -value : value
}
