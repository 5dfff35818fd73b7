import * as convert from './conversions'
import { evaluate, type FormulaUnit } from './formula'
import { denominatorOf, formatMeterToFootInch, formatMeterToInch, meterToFootInchFractionError, simplifyFraction } from './lengthText'
import { roundTo } from './numbers'
import { convertFromTo } from './units'

/** Calculates a formula. The result can be typed again: 5' 6 1/2" or a number; empty after a division by zero. */
export function resultText(formula: string, context: FormulaUnit) {
  const value = evaluate(formula, context)
  if (!Number.isFinite(value)) return ''
  const meters = convertFromTo(value, context.unit, 'm', 'length')
  const isLength = context.category === 'length'
  if (isLength && /^('|ft?)$/.test(context.unit ?? '')) return formatMeterToFootInch(meters, denominatorOf(meters))
  if (isLength && /^("|in?)$/.test(context.unit ?? '')) return formatMeterToInch(meters, denominatorOf(meters))
  return String(value)
}

/** Creates a row of the panel. `name` and `unit` are keys of texts; `unit` can also be a mark such as ". */
const row = <Name extends string, Unit extends string = never>(name: Name, amount: number | string, unit?: Unit, decimals = 3) =>
  ({ name, amount: typeof amount === 'string' ? amount : String(roundTo(amount, decimals)), unit })

function lengthRows(meters: number) {
  const rest = meterToFootInchFractionError(meters)
  return [
    row('CALC.INTERNATIONAL', meters, 'CALC.METERS', 4),
    { ...row('CALC.IMPERIAL1_8', formatMeterToFootInch(meters)), rest: rest >= 1 / 128 ? `+${simplifyFraction(rest, 128)}` : '' },
    row('CALC.INCHES1_8', formatMeterToInch(meters)),
    row('CALC.FEET', convert.meterToFoot(meters), "'", 5),
    row('CALC.INCHES', convert.meterToInch(meters), '"', 4),
    row('U.LKM', convert.meterToKm(meters), 'U.LKM', 4),
    row('U.LMI', convert.meterToMile(meters), 'U.LMI', 4),
  ]
}

const areaRows = (area: number) => [
  row('CALC.INTERNATIONAL', area, 'CALC.SQUAREMETERSLONG', 2),
  row('CALC.IMPERIAL', convert.squareMeterToSquareFoot(area), 'CALC.SQUAREFEETLONG', 1),
  row('CALC.ACRES', convert.squareMeterToAcres(area), 'CALC.ACRES'),
  row('CALC.YARDS', convert.squareMeterToSquareYard(area), 'CALC.SQUAREYARDS'),
]

const volumeRows = (volume: number) => [
  row('CALC.CUBICMETERSLONG', volume),
  row('CALC.CUBICFEETLONG', convert.cubicMeterToCubicFeet(volume)),
  row('CALC.CUBICYARDSLONG', convert.cubicMeterToCubicYard(volume)),
  row('CALC.LITERS', convert.cubicMeterToLiter(volume)),
  row('CALC.GALLONS', convert.cubicMeterToGallon(volume)),
  row('CALC.FLUIDOUNCES', convert.cubicMeterToFluidOunce(volume)),
]

const weightRows = (grams: number) => [
  Math.abs(grams) > 500 ? row('CALC.GRAMS', grams / 1000, 'CALC.KG', 1) : row('CALC.GRAMS', grams, 'CALC.GRAMS', 1),
  row('CALC.POUNDS', convert.gramToPound(grams), 'CALC.LBS', 5),
  row('CALC.TONS', convert.gramToTon(grams), 'CALC.TONS', 5),
]

type ConversionRow =
  ReturnType<typeof lengthRows | typeof areaRows | typeof volumeRows | typeof weightRows>[number] & { rest?: string }
const panels: Record<string, ((base: number) => ConversionRow[]) | undefined> =
  { length: lengthRows, area: areaRows, volume: volumeRows, weight: weightRows }

/** Converts a value to the other units of its category; plain numbers have none. */
export function conversions(value: number, { unit, category }: FormulaUnit): ConversionRow[] {
  const rows = panels[category ?? '']
  return rows && Number.isFinite(value) ? rows(convertFromTo(value, unit, null, category)) : []
}
