import { squareMeterToSquareFoot } from '../../../model/measures/conversions'
import { gallonsAndQuarts } from '../../../model/measures/measures'
import { roundTo } from '../../../model/measures/numbers'
import { sentence } from '../../core/texts/texts'

/** Returns square metres as text in square feet: 320 sq. ft. */
export const surface = (area: number) => sentence('U.SQFT', roundTo(squareMeterToSquareFoot(area)))

/** Returns gallons as text: 2 gallon(s) 2 quart(s) */
export function gallon(volume: number) {
  const { gallons, quarts } = gallonsAndQuarts(volume)
  return [gallons > 0 && sentence('U.GALLONS', gallons), quarts > 0 && sentence('U.QUARTS', quarts)].filter(Boolean).join(' ')
}
