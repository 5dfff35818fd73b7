import { ElementType } from './elementType'
import type { Choice, FormElement } from './formElement'
import { buildNumericUnitCategories } from './numericUnits'

/** The id that the author wishes for an answer; the next number when there is none, or another answer has it. */
export function choiceId(others: Choice[], wished?: string) {
  const id = wished?.trim()
  if (id && !others.some((other) => other.id === id)) return id
  return String(Math.max(0, ...others.map((other) => parseInt(other.id) || 0)) + 1)
}

/** Adds an answer to choose. */
export function addChoice(element: FormElement, label: string, id?: string) {
  const choices = element.choices ??= []
  choices.push({ __type: ElementType.Choice, id: choiceId(choices, id), label })
}

export function removeChoice(element: FormElement, id: string) {
  element.choices = element.choices?.filter((choice) => choice.id !== id)
}

/** A number of another kind begins with the first unit of that kind. */
export function categoryChanged(element: FormElement) {
  const units = buildNumericUnitCategories(() => '').filter(({ category, unit }) => unit && category === element.unitCategory)
  element.defaultUnit = units[0]?.unit ?? null
}
