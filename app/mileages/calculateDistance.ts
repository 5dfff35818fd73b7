import type { DistanceUnit } from '../../model/mileages'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import DistanceCalculator from './DistanceCalculator.vue'

/** Lets the user enter two places. Returns the driving distance between them in the given unit. */
export const calculateDistance = (unit: DistanceUnit) =>
  askDialog<number>(DistanceCalculator, { title: res('MILEAGE.DCALC'), props: { unit } })
