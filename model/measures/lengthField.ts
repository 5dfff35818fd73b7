import { inchToMeter } from './conversions'
import { evaluate } from './formula'
import { append } from './formulaText'
import { denominatorOf, formatMeterToFootInch, formatMeterToInch } from './lengthText'
import { roundTo } from './numbers'
import { convertFromTo } from './units'

/**
 * How a field shows a value that is stored in metres or square metres. A pitch is stored as rise over run, and shown in inches per foot.
 */
export interface LengthFormat {
  ruleType?: 'inches' | 'pitch'
  unit: string
  category: string
}

const scaleOf = ({ ruleType }: LengthFormat) => (ruleType === 'pitch' ? inchToMeter(12) : 1)

export function lengthToText(value: number, format: LengthFormat) {
  const { ruleType, unit, category } = format
  const meters = value * scaleOf(format)
  if (ruleType || (category === 'length' && unit === '"')) return formatMeterToInch(meters, denominatorOf(meters))
  if (category === 'length' && unit === "'") return value ? formatMeterToFootInch(meters, denominatorOf(meters)) : "0'"
  return String(roundTo(convertFromTo(value, 'm', unit, category), 5))
}

/** Reads a typed length, which may be a formula, with units or without. */
export function textToLength(text: string, format: LengthFormat) {
  const context = format.ruleType ? { unit: '"', category: 'length' } : format
  const written = text.replace(/ (by|par|por) /g, '*')
  // A pitch can also be typed as 6/12 or 6:12.
  const formula = append('', format.ruleType === 'pitch' ? written.replace(/[/:] *12 *$/, '') : written, context)
  // 92-5/8 and 5'-6 are no subtractions, unlike 3/4-1/8, 2.5-1/8 and 5'-2.5' or 5'-10cm.
  const fraction = /(?<=(?:^|[^\d./])\d+)-(?=\d+\/\d)/g
  const inches = /(?<=\d')-(?=[\d.]+(?![\d.]| *(?:['a-hj-oq-z]|pi)))/g
  const value = evaluate(formula.replace(fraction, ' ').replace(inches, ' '), context)
  return roundTo(convertFromTo(value, context.unit, 'm', context.category) / scaleOf(format), 5)
}
