import { categoryOf, unitOfWord, parse, type FormulaUnit } from './formula'
import { numberWithCommas } from './numbers'

/** Signs that phones, pasted texts and our own amounts write in another way. */
const alike: Record<string, string> = {
  'x': '*', '×': '*', '÷': '/', '⁄': '/', '−': '-',
  '’': "'", '‘': "'", '′': "'", '´': "'", '`': "'", '”': '"', '“': '"', '″': '"',
}

/** Without its brackets or per cent signs a formula would have another result. */
export const canBePasted = (text: string) => !/[()[\]{}%]/.test(text)

/** Adds what is typed or pasted; signs that can't go on the formula fall away. */
export function append(formula: string, typed: string, context: FormulaUnit) {
  const category = categoryOf(context)
  const signs = typed.toLowerCase().replace(/[¼-¾⅐-⅞]/g, (fraction) => ` ${fraction.normalize('NFKC')}`)
  return [...signs].reduce((text, sign) => appendSign(text, alike[sign] ?? sign, category), formula)
}

function appendSign(formula: string, sign: string, category?: string) {
  const isUnit = (word: string) => !!unitOfWord(word, category)
  // The point of an abbreviation: 5 ft. 6 in.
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

/** 1234.50 is 1,234.50, with the decimals that were typed. */
function formatNumberWithCommas(number: string) {
  const [whole, decimals] = number.replaceAll(',', '').split('.')
  return numberWithCommas([whole.replace(/^0+(?=\d)/, '') || '0', decimals].filter(Boolean).join('.'))
}

/** The formula as it is read: numbers grouped, the inch marks that were left out, true signs. */
export function display(formula: string, context: FormulaUnit) {
  const marked = parse(formula, context).flat(2).filter((part) => part.isMarked)
  const text = marked.reduceRight((text, { end }) => `${text.slice(0, end)}"${text.slice(end)}`, formula)
  return text.replace(/\.?\d[\d.,]*/g, formatNumberWithCommas).replaceAll('*', '×').replaceAll('-', '−').replace(' ', '\u00a0')
}
