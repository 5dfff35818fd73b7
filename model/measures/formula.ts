import { meterToFoot, meterToInch } from './conversions'
import { roundTo } from './numbers'
import { converter, converterContains } from './units'

/** The unit in which a formula is calculated; its category decides which units can be typed. Plain numbers have neither. */
export interface FormulaUnit {
  unit?: string | null
  category?: string | null
}

/** A number of a formula, with its operator and unit. */
interface Part {
  /** Empty when the number continues the length before it, as the 6 in 5' 6. */
  operator: string
  value: number
  unit: string
  isFraction: boolean
  /** A space stands before the number. */
  isApart: boolean
  /** The inch mark is displayed, though it was not typed. */
  isMarked: boolean
  end: number
}

const number = String.raw`\.?\d[\d.,]*(?:e[+-]\d+)?`
/** Matches a number, a fraction or a division, with the operator before it and the unit after it. */
const partPattern = (unit: string) =>
  new RegExp(String.raw`( *)(?:(\/) *(${number})|([-+*]?) *(${number})(?:\/(${number}))?)(?: *(${unit}))?`, 'g')
const plainParts = partPattern('[a-df-wyz\'"]+')
/** In an area, 5ft2 means 5 square feet; in a length, it means 5' 2". */
const spatialParts = partPattern('(?:m|ft|in|y)[23](?!\\d)|[a-df-wyz\'"]+')

const isFoot = (unit?: string) => converter(unit, 'length')?.to === meterToFoot
const isInch = (unit?: string) => converter(unit, 'length')?.to === meterToInch
const toNumber = (text: string) => parseFloat(text.replaceAll(',', '')) || 0

const dimensions: Record<string, number> = { length: 1, area: 2, volume: 3 }
const dimensionOf = (category?: string) => dimensions[category ?? ''] ?? 0
/** Units that can be typed: an area may be a product of lengths, a volume one of areas and lengths. */
const families: Record<string, string[]> = { area: ['area', 'length'], volume: ['volume', 'area', 'length'] }

export const categoryOf = ({ unit, category }: FormulaUnit): string | undefined => category ?? converter(unit)?.category

/**
 * Returns the unit for plain calculations: none for numbers, feet once feet or inches are typed. A product of lengths is a number again:
 * 10'*12' is 120. So is a length divided by another one, if both are in the unit of the divisor: 9'/7.5" is 14.4.
 */
export function plainUnit(formula: string): FormulaUnit {
  const divisor = parse(formula, { unit: 'ft' }).flat(2).find(({ operator, unit }) => operator === '/' && unit)
  if (divisor) return { unit: divisor.unit }
  const isLength = (factor: string) => /['"fpvy]|(?<!m)i/.test(factor)
  const lengths = Math.max(...formula.split(/[-+]/).map((term) => term.split('*').filter(isLength).length))
  return lengths ? { unit: 'ft', category: lengths === 1 ? 'length' : undefined } : {}
}

/** Finds the unit for a word or for its first letters. It depends on the category: l is a litre or a pound. */
export function unitOfWord(word: string, category?: string) {
  if (!word) return null
  for (const find of [converter, converterContains]) {
    for (const family of families[category ?? ''] ?? [category]) {
      const unit = find(word, family)
      if (unit) return unit
    }
  }
  return null
}

function convert(value: number, from: string, to: string, category?: string) {
  const source = unitOfWord(from, category)
  const target = unitOfWord(to, category)
  if (source?.to === target?.to) return value
  const base = source?.from(value) ?? value
  return target?.to(base) ?? base
}

function readParts(typed: string, category?: string) {
  const parts: Part[] = []
  // Drawings write 5'-6" for 5' 6". With spaces, 5' - 6" is a subtraction.
  const formula = typed.replace(/(?<=\d')-(?=[\d.]+(?:(?: \d+)?\/\d+)?")/g, ' ')
  for (const match of formula.matchAll(dimensionOf(category) > 1 ? spatialParts : plainParts)) {
    const [all, blank, slash, divisor, operator, amount, below, unit = ''] = match
    const part: Part = {
      operator: slash ?? operator, value: toNumber(divisor ?? amount), unit,
      isFraction: false, isApart: !!blank, isMarked: false, end: match.index + all.length,
    }
    if (!below) {
      parts.push(part)
    } else if (isFoot(parts.at(-1)?.unit) && !operator && part.value >= toNumber(below)) {
      // 6/2 is no fraction of an inch, so 5' 6/2 is half of 5' 6".
      parts.push({ ...part, unit: '', end: formula.indexOf('/', match.index) }, { ...part, operator: '/', value: toNumber(below) })
    } else {
      parts.push({ ...part, value: part.value / toNumber(below), isFraction: true })
    }
  }
  return parts
}

/**
 * Adds missing units to a length: 5' 6 1/2 becomes 5' 6" 1/2", 3 1/2 becomes 3" 1/2, and 3m20 becomes 3m 20cm. In feet, 5 6 becomes 5' 6".
 * In a time, 2h30 becomes 2h 30m.
 */
function fillIn(length: Part[], unit: string, readsInches: boolean) {
  const [first, ...inches] = length
  const isWhole = inches[0]?.isApart && !inches[0].isFraction
  if (isFoot(unit) && !first.unit && isWhole && inches.every((part) => !part.unit || isInch(part.unit))) first.unit = "'"
  let hasFeet = false
  length.forEach((part, index) => {
    const isInches = hasFeet || (part.isFraction && isInch(length[index - 1]?.unit)) || (readsInches && length[index + 1]?.isApart)
    if (!part.unit && isInches) Object.assign(part, { unit: '"', isMarked: hasFeet || !part.isFraction })
    if (length[index - 1]?.unit === 'm') part.unit ||= 'cm'
    if (length[index - 1]?.unit === 'h') part.unit ||= 'm'
    hasFeet ||= isFoot(part.unit)
  })
  if (!length.some((part) => part.unit)) return
  for (const part of [...length].reverse()) unit = part.unit ||= unit
}

/** Splits a list into groups. Each item for which `begins` is true starts a new one. */
function group<T>(items: T[], begins: (item: T) => boolean) {
  const groups: T[][] = []
  for (const item of items) {
    if (!groups.length || begins(item)) groups.push([])
    groups.at(-1)!.push(item)
  }
  return groups
}

/** Splits a formula into terms that are added. A term has quantities that are multiplied, a quantity has parts that make up one length. */
export function parse(formula: string, context: FormulaUnit): Part[][][] {
  const category = categoryOf(context)
  // The sides of square feet are in feet.
  const unit = (context.unit ?? '').replace(/[23]$/, '')
  const terms = group(readParts(formula, category), ({ operator }) => operator === '+' || operator === '-')
  return terms.map((term) => {
    const readsInches = category === 'length' && !term.some((part) => part.unit)
    const quantities = group(term, ({ operator }) => !!operator)
    for (const quantity of quantities) fillIn(quantity, unit, readsInches)
    return quantities
  })
}

/** Calculates a term in `unit`. A term without any unit is read in the unit `spare`. */
function valueOf(term: Part[][], spare: string, unit: string, category?: string) {
  const own = term.filter(([part]) => part.unit && part.operator !== '/').map(([part]) => part.unit)
  const units = (own.length ? own : [spare]).map((word) => unitOfWord(word, category))
  const size = dimensionOf(category)
  const length = size > 1 ? units.find((found) => found?.category === 'length') : undefined

  const value = term.reduce((product, quantity) => {
    const [first] = quantity
    const divides = first.operator === '/'
    // A divisor is a plain number.
    const target = !first.unit || divides ? first.unit : length ? '' : unit
    const sum = quantity.reduce((total, part) => total + convert(part.value, part.unit, target, category), 0)
    const amount = quantity.length > 1 && !length ? roundTo(sum, 5) : sum
    return divides ? product / amount : product * amount
  }, 1)
  if (!length) return own.length ? value : convert(value, spare, unit, category)

  // 10*12' is an area: a side without a unit takes that of the other side.
  const sides = own.length ? units.reduce((total, found) => total + dimensionOf(found?.category), 0) : 0
  const area = value * length.from(1) ** Math.max(0, size - sides)
  // The conversion counts 1550 sq in for 1 m², so 24"*36" would be 863.998.
  if (unit === 'in2') return area / 0.0254 ** 2
  // The conversion rounds square feet to 1/1536. A million times the area is exact enough: 12'*8'*1.1 is 105.6.
  return convert(area * 1e6, '', unit, category) / 1e6
}

/** Calculates a formula in its unit, to five decimals. A division by zero gives Infinity or NaN. */
export function evaluate(formula: string, context: FormulaUnit) {
  const unit = context.unit ?? ''
  const terms = parse(formula, context)
  const words = terms.map((term) => term.flat().find((part) => part.unit)?.unit)

  /** Returns the unit for terms without one. In feet and inches, a fraction is in inches. Otherwise the next typed unit counts: 5 + 3ft. */
  function unitFor(index: number) {
    if (!isFoot(unit) && !isInch(unit)) return words.slice(index).find(Boolean) ?? unit
    const divides = terms[index].flat().some((part) => part.isFraction || part.operator === '/')
    return words[index] ?? (divides ? '"' : unit)
  }

  const total = terms.reduce((sum, term, index) => {
    const value = valueOf(term, unitFor(index), unit, categoryOf(context))
    return term[0][0].operator === '-' ? sum - value : sum + value
  }, 0)
  return roundTo(total, 5)
}
