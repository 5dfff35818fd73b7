import * as convert from './conversions'

type UnitCategory = 'length' | 'area' | 'volume' | 'weight' | 'time'

const categoryNames = { length: 'UC.L', area: 'UC.A', volume: 'UC.V', weight: 'UC.W', time: 'UC.T' } as const
const entry = <Name extends `U.${string}`>(unit: string | null, category: UnitCategory | null, name: Name) =>
  ({ unit, category, name, categoryName: category ? categoryNames[category] : 'U.EACH' as const })

/** The units for catalogue items and document lines; the names are keys of texts. */
export const allUnits = [
  entry(null, null, 'U.EACH'),
  entry('m', 'length', 'U.LM'),
  entry('cm', 'length', 'U.LCM'),
  entry('mm', 'length', 'U.LMM'),
  entry('km', 'length', 'U.LKM'),
  entry('mi', 'length', 'U.LMI'),
  entry('ft', 'length', 'U.LF'),
  entry('in', 'length', 'U.LI'),
  entry('m2', 'area', 'U.AM'),
  entry('ft2', 'area', 'U.AF'),
  entry('in2', 'area', 'U.AI'),
  entry('y3', 'volume', 'U.VY'),
  entry('ft3', 'volume', 'U.VF'),
  entry('m3', 'volume', 'U.VM'),
  entry('gal', 'volume', 'U.VG'),
  entry('l', 'volume', 'U.VL'),
  entry('lb', 'weight', 'U.WL'),
  entry('h', 'time', 'U.HR'),
]
export type UnitEntry = typeof allUnits[number]
const singular = { 'U.HR': 'U.HOUR', 'U.LI': 'U.INCH', 'U.WL': 'U.LB' } as const
/** Returns the singular of a unit, for "per hour" and "1 hour". */
export const oneUnit = ({ name }: UnitEntry) => (name in singular ? singular[name as keyof typeof singular] : name)
export type UnitName = UnitEntry['name'] | ReturnType<typeof oneUnit>

export const findUnit = (category?: string | null, unit?: string | null) =>
  allUnits.find((known) => known.category === category && known.unit === unit)

/** A unit as users may type it, with the functions that convert it from and to the base unit of its category. */
interface UnitConversion {
  unit: string
  category: UnitCategory
  from: (value: number) => number
  to: (value: number) => number
}

const same = (value: number) => value
const row = (unit: string, category: UnitCategory, from = same, to = same): UnitConversion => ({ unit, category, from, to })

/** The first row that fits wins: without a category "m" is the metre and "l" the litre. */
const conversionTable = [
  row('m', 'length'),
  row('cm', 'length', convert.cmToMeter, convert.meterToCm),
  row('mm', 'length', convert.mmToMeter, convert.meterToMm),
  row('km', 'length', convert.kmToMeter, convert.meterToKm),
  row('mi', 'length', convert.mileToMeter, convert.meterToMile),
  row("'", 'length', convert.footToMeter, convert.meterToFoot),
  row('f', 'length', convert.footToMeter, convert.meterToFoot),
  row('ft', 'length', convert.footToMeter, convert.meterToFoot),
  row('"', 'length', convert.inchToMeter, convert.meterToInch),
  row('i', 'length', convert.inchToMeter, convert.meterToInch),
  row('in', 'length', convert.inchToMeter, convert.meterToInch),
  row('yd', 'length', convert.yardToMeter, convert.meterToYard),
  // French and Spanish: verge (yard); pied, pie (foot); pouce, pulgada (inch)
  row('v', 'length', convert.yardToMeter, convert.meterToYard),
  row('pi', 'length', convert.footToMeter, convert.meterToFoot),
  row('po', 'length', convert.inchToMeter, convert.meterToInch),
  row('pu', 'length', convert.inchToMeter, convert.meterToInch),
  row('m2', 'area'),
  row('ft2', 'area', convert.squareFootToSquareMeter, convert.squareMeterToSquareFoot),
  row('in2', 'area', convert.squareInchToSquareMeter, convert.squareMeterToSquareInch),
  row('y2', 'area', convert.squareYardToSquareMeter, convert.squareMeterToSquareYard),
  row('ac', 'area', convert.acresToSquareMeters, convert.squareMeterToAcres),
  row('m3', 'volume'),
  row('in3', 'volume', convert.cubicInchToCubicMeter, convert.cubicMeterToCubicInch),
  row('ft3', 'volume', convert.cubicFeetToCubicMeter, convert.cubicMeterToCubicFeet),
  row('l', 'volume', convert.literToCubicMeter, convert.cubicMeterToLiter),
  row('ga', 'volume', convert.gallonToCubicMeter, convert.cubicMeterToGallon),
  row('gal', 'volume', convert.gallonToCubicMeter, convert.cubicMeterToGallon),
  row('y3', 'volume', convert.cubicYardToCubicMeter, convert.cubicMeterToCubicYard),
  row('oz', 'volume', convert.fluidOunceToCubicMeter, convert.cubicMeterToFluidOunce),
  row('g', 'weight'),
  row('gr', 'weight'),
  row('kg', 'weight', (kg) => kg * 1000, (grams) => grams / 1000),
  row('l', 'weight', convert.poundToGram, convert.gramToPound),
  row('lb', 'weight', convert.poundToGram, convert.gramToPound),
  row('t', 'weight', convert.tonToGram, convert.gramToTon),
  row('y', 'weight', convert.yardToGram, convert.gramToYard),
  row('h', 'time', convert.hourToSecond, convert.secondToHour),
  row('m', 'time', convert.minuteToSecond, convert.secondToMinute),
  row('s', 'time'),
]

type Text = string | null | undefined
const find = (category: Text, fits: (unit: string) => boolean) =>
  conversionTable.find((row) => fits(row.unit) && (!category || row.category === category)) ?? null

export const converter = (unit: Text, category?: Text) => find(category, (known) => known === unit)

/** Finds a unit that begins with the typed letters. */
export const converterContains = (prefix: string, category?: Text) => find(category, (known) => known.startsWith(prefix))

/** Converts through the base unit. A unit that no row knows counts as the base unit. */
export function convertFromTo(value: number, from: Text, to: Text, category?: Text) {
  if (from === to) return value
  const base = converter(from, category)?.from(value) ?? value
  return converter(to, category)?.to(base) ?? base
}

/** The unit of a line, stored as one text: "time-h". Lines counted in items have none. */
export const unitDuo = {
  parse(text: Text) {
    const parts = text?.split('-') ?? []
    const [unitCategory, unit] = parts.length === 2 ? parts : [null, null]
    return { unitCategory, unit }
  },
  build: (category: Text, unit: Text) => (category && unit ? `${category}-${unit}` : null),
}
