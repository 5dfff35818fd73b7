import type { Mileage } from '../../model/mileages'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import MileageDialog from './MileageDialog.vue'

/** Lets the user create a mileage without leaving the screen. Returns it once it is stored. */
export const showMileage = (known: Partial<Mileage>) =>
  askDialog<Mileage>(MileageDialog, { title: res('MILEAGES.TITLE'), wide: true, props: { known } })
