import { categoryOf, unitOfWord, parse, type FormulaUnit } from './formula'
import { numberWithCommas } from './numbers'

/** Other characters for the same sign: from phones, pasted texts and displayed amounts. */
const alike: Record<string, string> = {
  'x': '*', '×': '*', '÷': '/', '⁄': '/', '−': '-',
  '’': "'", '‘': "'", '′': "'", '´': "'", '`': "'", '”': '"', '“': '"', '″': '"',
}

/** Returns whether a text can be pasted as a formula. Without its brackets or per cent signs, the result would be another one. */
export const canBePasted = (text: string) => !/[()[\]{}%]/.test(text)

/** Adds typed or pasted text to a formula. Characters that can't follow there are left out. */
export function append(formula: string, typed: string, context: FormulaUnit) {
  const category = categoryOf(context)
  const signs = typed.toLowerCase().replace(/[¼-¾⅐-⅞]/g, (fraction) => ` ${fraction.normalize('NFKC')}`)
  return [...signs].reduce((text, sign) => appendSign(text, alike[sign] ?? sign, category), formula)
}

function appendSign(formula: string, sign: string, category?: string) {
  const isUnit = (word: string) => !!unitOfWord(word, category)
  // Removes the point of an abbreviation: 5 ft. 6 in.
  if (/\D/.test(sign)) formula = formula.replace(/(?<=[a-df-z])\.$/, '')
  const added = formula + sign

  if (/\s/.test(sign)) return formula && `${formula.trimEnd()} `
  if (/[-+*/]/.test(sign)) {
    // A new operator replaces the one before.
    const before = formula.replace(/[-+*/] *$/, '')
    if (/(^|\D)\. *$/.test(before) || (!before.trim() && /[*/]/.test(sign))) return formula
    return before + sign
  }
  if (/[\d.]/.test(sign)) {
    const word = /[a-df-z'"]*$/.exec(formula)![0]
    const goesOn = !word || /^(['"fhims]|ft|in)$/.test(word) || isUnit(word + sign)
    return goesOn && !(sign === '.' && /\.\d*$/.test(formula)) ? added : formula
  }
  if (/[,e]/.test(sign)) return /\d$/.test(formula) ? added : formula
  if (formula.endsWith("'") && sign === "'") return `${formula.slice(0, -1)}"`
  const word = /\d\.? *([^\d\s.,e+*/-]*)$/.exec(formula)?.[1]
  return word !== undefined && isUnit(word + sign) ? added : formula
}

/** Adds commas to a number and keeps its decimals: 1234.50 becomes 1,234.50. */
function formatNumberWithCommas(number: string) {
  const [whole, decimals] = number.replaceAll(',', '').split('.')
  return numberWithCommas([whole.replace(/^0+(?=\d)/, '') || '0', decimals].filter(Boolean).join('.'))
}

/** Formats a formula for display: numbers with commas, missing inch marks, × and −. */
export function display(formula: string, context: FormulaUnit) {
  const marked = parse(formula, context).flat(2).filter((part) => part.isMarked)
  const text = marked.reduceRight((text, { end }) => `${text.slice(0, end)}"${text.slice(end)}`, formula)
  return text.replace(/\.?\d[\d.,]*/g, formatNumberWithCommas).replaceAll('*', '×').replaceAll('-', '−').replace(' ', '\u00a0')
}
