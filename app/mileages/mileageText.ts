import type { Mileage } from '../../model/mileages'
import { distanceText } from '../../model/measures/measures'

/** 12.5 mi, in the unit that the mileage was written down in; nothing without a distance. */
export const mileageDistance = ({ distance, distanceUnit }: Mileage) => (distance ? `${distanceText(distance, false)} ${distanceUnit}` : '')
