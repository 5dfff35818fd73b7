import { kmToMile } from './conversions'
import { roundTo } from './numbers'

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
