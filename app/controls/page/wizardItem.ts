import type { TextKey } from '../../core/texts/texts'

/** One step of a document: a tab in WizardMenu, a button in FooterWizardMenu. */
export interface WizardItem {
  label: TextKey
  isActive: () => boolean
  isVisible?: () => boolean
  isDisabled?: () => boolean
  click: () => void
}
