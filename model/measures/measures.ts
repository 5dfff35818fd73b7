import { kmToMile } from './conversions'
import { formatMeterToFootInch, formatMeterToInch } from './lengthText'
import { roundTo } from './numbers'
import { convertFromTo } from './units'

/** A quantity, kept in base units, in the unit that is asked for: feet and inches as a tape shows them, all else as a number. */
export function asMeasured(value: number, category: string, unit: string) {
  if (category === 'length' && (unit === "'" || unit === 'ft')) return formatMeterToFootInch(value)
  if (category === 'length' && (unit === '"' || unit === 'in')) return formatMeterToInch(value)
  return convertFromTo(value, null, unit, category)
}

/** The rise of a roof on a run of twelve: 8.5 / 12 */
export const roofPitch = (slope?: number | null) => (slope ? `${roundTo(slope * 12, 1)} / 12` : '')

/** As paint is sold. */
export function gallonsAndQuarts(volume: number) {
  const quarts = Math.round(volume * 4)
  return { gallons: Math.floor(quarts / 4), quarts: quarts % 4 }
}

const steps = [1, 2, 5, 10, 15, 25, 50, 100, 150, 250, 500, 1000, 2500, 5000]
/** The nearest step; the smaller one when it lies between two. */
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

/** The number of a distance that is kept in kilometres. */
export function distanceText(kilometers: number, inMiles: boolean, { round, round2Digits }: DistanceOptions = {}) {
  const distance = inMiles ? kmToMile(kilometers) : kilometers
  return round ? roughly(distance) : String(roundTo(distance, round2Digits ? 1 : 6))
}
