import type { Mileage } from '../../model/mileages'
import { distanceText } from '../../model/measures/measures'

/** Returns the distance of a mileage in its own unit, such as "12.5 mi"; an empty text without a distance. */
export const mileageDistance = ({ distance, distanceUnit }: Mileage) => (distance ? `${distanceText(distance, false)} ${distanceUnit}` : '')
