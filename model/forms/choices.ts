import { ElementType } from './elementType'
import type { Choice, FormElement } from './formElement'
import { buildNumericUnitCategories } from './numericUnits'

/** Returns the id that the author has typed for a choice, or the next number when it is empty or taken. */
export function choiceId(others: Choice[], wished?: string) {
  const id = wished?.trim()
  if (id && !others.some((other) => other.id === id)) return id
  return String(Math.max(0, ...others.map((other) => parseInt(other.id) || 0)) + 1)
}

/** Adds a choice to a question. */
export function addChoice(element: FormElement, label: string, id?: string) {
  const choices = element.choices ??= []
  choices.push({ __type: ElementType.Choice, id: choiceId(choices, id), label })
}

export function removeChoice(element: FormElement, id: string) {
  element.choices = element.choices?.filter((choice) => choice.id !== id)
}

/** Selects the first unit of the category, after another category was chosen for a number. */
export function categoryChanged(element: FormElement) {
  const units = buildNumericUnitCategories(() => '').filter(({ category, unit }) => unit && category === element.unitCategory)
  element.defaultUnit = units[0]?.unit ?? null
}
