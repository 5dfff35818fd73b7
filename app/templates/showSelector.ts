import type { FormElement } from '../../model/forms/formElement'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import SelectorBuilder from './SelectorBuilder.vue'

/** A category of the catalogue. `selector` is its name in searches: ".4" or ".4:1" */
export interface ChosenCategory { productId?: number, attributeGroupId?: number, selector: string }

/** Lets the user choose a category of the catalogue. Returns null for "Clear Selection", undefined if the dialog was closed. */
export const showSelector = (title: string, { showPreview = false } = {}) =>
  askDialog<ChosenCategory | null>(SelectorBuilder, { title, medium: true, scrollOff: true, props: { showPreview } })

/** Lets the user add a category to those that a question offers. Returns whether one was chosen. */
export async function showSelectorBuilder(element: FormElement) {
  const chosen = await showSelector(res('FORM.BUILDSEL'), { showPreview: true })
  if (chosen) element.selector = [element.selector, chosen.selector].filter(Boolean).join()
  return !!chosen
}
