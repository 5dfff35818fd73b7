import { addressParams } from '../core/navigation/addressParams'
import { changeQuery, navigateBack, navigateTo } from '../core/navigation/navigation'

/** From an expense or income back to the project that led there, else to where the user came from. */
export function leaveTransaction() {
  const { parentprojectid } = addressParams()
  if (!parentprojectid) return navigateBack('/transactions')
  changeQuery('parentprojectid', null, false)
  navigateTo(`/project/manage/${parentprojectid}`)
}
