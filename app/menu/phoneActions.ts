import { pageState } from '../core/pageState'
import { phonePage, type SectionName } from './menuSections'

/** The state of the bar at the bottom of phones, with links to the most important pages. */
export const phoneActions = pageState(() => ({
  isVisible: false,
  section: 'client' as SectionName | 'all',
  /** The name of the highlighted page. */
  active: undefined as string | undefined,
}))

/** Updates the bar for the current address. */
export function updatePhoneActions() {
  const page = phonePage()
  phoneActions.isVisible = !!page
  if (page) Object.assign(phoneActions, { section: page.section, active: page.name })
}
