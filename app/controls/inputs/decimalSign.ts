import { language } from '../../core/texts/texts'

const ofDevice = (1.5).toLocaleString().charAt(1)

/** Whether a comma parts the decimals: for who writes French, and where this device is at home, whose number keys may have no point. */
const hasComma = () => language.value === 'fr' || ofDevice === ','

/** Whether a key begins the decimals. */
export const isDecimalKey = (key: string) => key === '.' || (key === ',' && hasComma())

/**
 * A typed or pasted text with the point of our numbers: 1,5 is 1.5 where a comma parts the decimals, and 450,50 has no thousands
 * anywhere; 1,234.5 stays.
 */
export const withPoint = (text: string) => text.replace(/[\d.,]+/g, (number) =>
  (!number.includes('.') && (hasComma() || /^\d+,(\d{1,2}|\d{4,})$/.test(number)) ? number.replace(',', '.') : number))
