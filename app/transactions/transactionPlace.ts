import { formatDate } from '../../model/dates/dateText'
import { addressParams } from '../core/navigation/addressParams'
import { changeQuery, navigateBack, navigateTo } from '../core/navigation/navigation'
import { language, res } from '../core/texts/texts'

/** From a record back to the project that led there, else to where the user came from. */
export function leaveFor(list: string) {
  const { parentprojectid } = addressParams()
  if (!parentprojectid) return navigateBack(list)
  changeQuery('parentprojectid', null, false)
  navigateTo(`/project/manage/${parentprojectid}`)
}
export const leaveTransaction = () => leaveFor('/transactions')

/** A record without a name has none to show; one that the user may not see looks like none and stays. */
export const nameOf = (name: string | null | undefined, none: string) => (name === undefined ? none : name || res('NO.NAMES'))

/** What a question calls a record without a name: 2026-12-23 $114.98 */
export const titleOf = (date: string | null | undefined, amount: string) =>
  [formatDate(date, 'yyyy-MM-dd', language.value!), amount].filter(Boolean).join(' ')
