import { formatDate } from '../../model/dates/dateText'
import { addressParams } from '../core/navigation/addressParams'
import { changeQuery, navigateBack, navigateTo } from '../core/navigation/navigation'
import { language } from '../core/texts/texts'
import { businessDate } from '../core/user/businessDates'

/** Leaves a record: back to the project that opened it, otherwise to the previous screen. */
export function leaveFor(list: string) {
  const { parentprojectid } = addressParams()
  if (!parentprojectid) return navigateBack(list)
  changeQuery('parentprojectid', null, false)
  navigateTo(`/project/manage/${parentprojectid}`)
}
export const leaveTransaction = () => leaveFor('/transactions')

/** Returns a title for a record without a name, such as "2026-12-23 $114.98". */
export const titleOf = (date: string | null | undefined, amount: string) =>
  [formatDate(date && businessDate(date), 'yyyy-MM-dd', language.value!), amount].filter(Boolean).join(' ')
