import { ElementType } from './elementType'
import type { FormElement } from './formElement'
import { buildNumericUnitCategories } from './numericUnits'

/** Adds an answer to choose. Without an id it gets the next number. */
export function addChoice(element: FormElement, label: string, id?: string) {
  const choices = element.choices ??= []
  const highest = Math.max(0, ...choices.map((choice) => parseInt(choice.id) || 0))
  choices.push({ __type: ElementType.Choice, id: id?.trim() || String(highest + 1), label })
}

export function removeChoice(element: FormElement, id: string) {
  element.choices = element.choices?.filter((choice) => choice.id !== id)
}

/** A number of another kind begins with the first unit of that kind. */
export function categoryChanged(element: FormElement) {
  const units = buildNumericUnitCategories(() => '').filter(({ category, unit }) => unit && category === element.unitCategory)
  element.defaultUnit = units[0]?.unit ?? null
}
