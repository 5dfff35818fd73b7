import type { DistanceUnit } from '../../model/mileages'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import DistanceCalculator from './DistanceCalculator.vue'

/** Answers how far it is between two places that the user names, in the given unit. */
export const calculateDistance = (unit: DistanceUnit) =>
  askDialog<number>(DistanceCalculator, { title: res('MILEAGE.DCALC'), props: { unit } })
