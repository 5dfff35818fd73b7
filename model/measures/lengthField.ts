import { inchToMeter } from './conversions'
import { evaluate } from './formula'
import { append } from './formulaText'
import { formatMeterToFootInch, formatMeterToInch } from './lengthText'
import { roundTo } from './numbers'
import { convertFromTo } from './units'

/** How a field shows what is kept in metres or square metres; a pitch is kept as rise over run and shown as inches in a foot. */
export interface LengthFormat {
  ruleType?: 'inches' | 'pitch'
  unit: string
  category: string
}

const scaleOf = ({ ruleType }: LengthFormat) => (ruleType === 'pitch' ? inchToMeter(12) : 1)

export function lengthToText(value: number, format: LengthFormat) {
  const { ruleType, unit, category } = format
  if (ruleType || (category === 'length' && unit === '"')) return formatMeterToInch(value * scaleOf(format))
  if (category === 'length' && unit === "'") return value ? formatMeterToFootInch(value) : "0'"
  return String(roundTo(convertFromTo(value, 'm', unit, category), 5))
}

/** What was typed may be a formula, with units or without. */
export function textToLength(text: string, format: LengthFormat) {
  const context = format.ruleType ? { unit: '"', category: 'length' } : format
  // Roofers write a pitch as 6/12.
  const formula = format.ruleType === 'pitch' ? text.replace(/\/ *12 *$/, '') : text
  const typed = evaluate(append('', formula, context), context)
  return roundTo(convertFromTo(typed, context.unit, 'm', context.category) / scaleOf(format), 5)
}
