import { pageState } from '../core/pageState'
import { phonePage, type SectionName } from './menuSections'

/** The bar of pages at the foot of a phone. */
export const phoneActions = pageState(() => ({
  isVisible: false,
  section: 'client' as SectionName | 'all',
  /** The name of the page that is marked. */
  active: undefined as string | undefined,
}))

/** Follows the address. */
export function updatePhoneActions() {
  const page = phonePage()
  phoneActions.isVisible = !!page
  if (page) Object.assign(phoneActions, { section: page.section, active: page.name })
}
