import { meterToFoot, meterToInch } from './conversions'
import { roundTo } from './numbers'
import { converter, converterContains } from './units'

/** What a formula is answered in: a unit, whose category says what may be typed; neither for plain numbers. */
export interface FormulaUnit {
  unit?: string | null
  category?: string | null
}

/** A number of the formula, with what stands before and behind it. */
interface Part {
  /** None: it goes on with the length before it, as the 6 of 5' 6. */
  operator: string
  value: number
  unit: string
  isFraction: boolean
  /** A blank parts it from what stands before it. */
  isApart: boolean
  /** Its inch mark shows, though it was not typed. */
  isMarked: boolean
  end: number
}

const number = String.raw`\.?\d[\d.,]*(?:e[+-]\d+)?`
const partPattern = (unit: string) =>
  new RegExp(String.raw`( *)(?:(\/) *(${number})|([-+*]?) *(${number})(?:\/(${number}))?)(?: *(${unit}))?`, 'g')
const plainParts = partPattern('[a-df-wyz\'"]+')
/** In an area 5ft2 are square feet, in a length 5' 2". */
const spatialParts = partPattern('(?:m|ft|in|y)[23]|[a-df-wyz\'"]+')

const isFoot = (unit?: string) => converter(unit, 'length')?.to === meterToFoot
const isInch = (unit?: string) => converter(unit, 'length')?.to === meterToInch
const toNumber = (text: string) => parseFloat(text.replaceAll(',', '')) || 0

const dimensions: Record<string, number> = { length: 1, area: 2, volume: 3 }
const dimensionOf = (category?: string) => dimensions[category ?? ''] ?? 0
/** An area may be typed as a product of lengths, a volume as one of areas and lengths. */
const families: Record<string, string[]> = { area: ['area', 'length'], volume: ['volume', 'area', 'length'] }

export const categoryOf = ({ unit, category }: FormulaUnit): string | undefined => category ?? converter(unit)?.category

/** Plain numbers have no unit. Once feet or inches are typed it goes on in feet; their products are numbers again: 10'*12' is 120. */
export function plainUnit(formula: string): FormulaUnit {
  const isLength = (factor: string) => /['"fp]|(?<!m)i/.test(factor)
  const lengths = Math.max(...formula.split(/[-+]/).map((term) => term.split('*').filter(isLength).length))
  return lengths ? { unit: 'ft', category: lengths === 1 ? 'length' : undefined } : {}
}

/** The unit of a word, or of its first letters, as a category means it: l is a litre or a pound. */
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
  // Drawings write 5'-6" for 5' 6". Who subtracts leaves blanks, as the foot key does.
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
      // No tape shows 6/2 inches: 5' 6/2 is the half of 5' 6.
      parts.push({ ...part, unit: '', end: formula.indexOf('/', match.index) }, { ...part, operator: '/', value: toNumber(below) })
    } else {
      parts.push({ ...part, value: part.value / toNumber(below), isFraction: true })
    }
  }
  return parts
}

/** Gives a length the units that it leaves out: 5' 6 1/2 is 5' 6" 1/2", and 3 1/2 is 3" 1/2. */
function fillIn(length: Part[], unit: string, readsInches: boolean) {
  let hasFeet = false
  length.forEach((part, index) => {
    const isInches = hasFeet || (part.isFraction && isInch(length[index - 1]?.unit)) || (readsInches && length[index + 1]?.isApart)
    if (!part.unit && isInches) Object.assign(part, { unit: '"', isMarked: hasFeet || !part.isFraction })
    hasFeet ||= isFoot(part.unit)
  })
  if (!length.some((part) => part.unit)) return
  for (const part of [...length].reverse()) unit = part.unit ||= unit
}

function group<T>(items: T[], begins: (item: T) => boolean) {
  const groups: T[][] = []
  for (const item of items) {
    if (!groups.length || begins(item)) groups.push([])
    groups.at(-1)!.push(item)
  }
  return groups
}

/** The formula as terms that are added, of quantities that are multiplied, of parts that make up one length. */
export function parse(formula: string, context: FormulaUnit): Part[][][] {
  const category = categoryOf(context)
  const terms = group(readParts(formula, category), ({ operator }) => operator === '+' || operator === '-')
  return terms.map((term) => {
    const readsInches = category === 'length' && !term.some((part) => part.unit)
    const quantities = group(term, ({ operator }) => !!operator)
    for (const quantity of quantities) fillIn(quantity, context.unit ?? '', readsInches)
    return quantities
  })
}

/** A term that holds no unit itself is taken in `spare`. */
function valueOf(term: Part[][], spare: string, unit: string, category?: string) {
  const own = term.filter(([part]) => part.unit && part.operator !== '/').map(([part]) => part.unit)
  const units = (own.length ? own : [spare]).map((word) => unitOfWord(word, category))
  const size = dimensionOf(category)
  const length = size > 1 ? units.find((found) => found?.category === 'length') : undefined

  const value = term.reduce((product, quantity) => {
    const [first] = quantity
    const divides = first.operator === '/'
    // A divisor is a pure number.
    const target = !first.unit || divides ? first.unit : length ? '' : unit
    const sum = quantity.reduce((total, part) => total + convert(part.value, part.unit, target, category), 0)
    const amount = quantity.length > 1 && !length ? roundTo(sum, 5) : sum
    return divides ? product / amount : product * amount
  }, 1)
  if (!length) return own.length ? value : convert(value, spare, unit, category)

  // 10*12' is an area: a side that has no unit takes the one of its neighbour.
  const sides = own.length ? units.reduce((total, found) => total + dimensionOf(found?.category), 0) : 0
  return convert(value * length.from(1) ** Math.max(0, size - sides), '', unit, category)
}

/** The value of a formula in its unit, to five decimals; after a division by zero it is infinite or no number. */
export function evaluate(formula: string, context: FormulaUnit) {
  const unit = context.unit ?? ''
  const terms = parse(formula, context)
  const words = terms.map((term) => term.flat().find((part) => part.unit)?.unit)

  /** In feet and inches a bare fraction is one of an inch. Elsewhere a unit serves the numbers before it too: 5 + 3ft. */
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
