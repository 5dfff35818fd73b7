import { kmToMile } from './conversions'
import { formatMeterToFootInch, formatMeterToInch } from './lengthText'
import { roundTo } from './numbers'
import { convertFromTo } from './units'

/** Converts a quantity from its base unit. Feet and inches become a text as on a tape, all other units a number. */
export function asMeasured(value: number, category: string, unit: string) {
  if (category === 'length' && (unit === "'" || unit === 'ft')) return formatMeterToFootInch(value)
  if (category === 'length' && (unit === '"' || unit === 'in')) return formatMeterToInch(value)
  return convertFromTo(value, null, unit, category)
}

/** Formats the slope of a roof as its rise on a run of twelve: 8.5 / 12 */
export const roofPitch = (slope?: number | null) => (slope ? `${roundTo(slope * 12, 1)} / 12` : '')

/** Converts gallons to whole gallons and quarts, as paint is sold. */
export function gallonsAndQuarts(volume: number) {
  const quarts = Math.round(volume * 4)
  return { gallons: Math.floor(quarts / 4), quarts: quarts % 4 }
}

const steps = [1, 2, 5, 10, 15, 25, 50, 100, 150, 250, 500, 1000, 2500, 5000]
/** Rounds to the nearest step, or to the smaller one in the middle between two. */
function roughly(distance: number) {
  const away = (step: number) => Math.abs(step - Math.round(distance))
  const nearest = steps.reduce((best, step) => (away(step) < away(best) ? step : best))
  return nearest === 5000 ? '+5000' : String(nearest)
}

export interface DistanceOptions {
  /** Roughly, in steps from 1 to 5000. */
  round?: boolean
  /** To one decimal. */
  round2Digits?: boolean
}

/** Formats a distance in kilometres, without its unit. */
export function distanceText(kilometers: number, inMiles: boolean, { round, round2Digits }: DistanceOptions = {}) {
  const distance = inMiles ? kmToMile(kilometers) : kilometers
  return round ? roughly(distance) : String(roundTo(distance, round2Digits ? 1 : 6))
}
