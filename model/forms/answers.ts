import { emailValidator } from '../emailValidator'
import { allElements } from './elementTree'
import { ElementType } from './elementType'
import type { FormElement } from './formElement'

const groups: number[] = [ElementType.Form, ElementType.Project, ElementType.Section, ElementType.Item]

/** Whether there is nothing to show or to fill in. */
export const isEmptyForm = (root?: FormElement | null) =>
  !allElements(root).some((element) => element.visible && !groups.includes(element.__type))

/** A number 0 and a box that isn't ticked are no answers. */
export function isAnswered(element?: FormElement | null) {
  if (!element) return false
  switch (element.__type) {
    case ElementType.Address: return !!(element.addressLine1 && element.city && element.state && element.zipCode)
    case ElementType.Form: case ElementType.Info: case ElementType.StaticImage: case ElementType.Action: return true
    default: return !!element.value || !!element.values?.length
  }
}

export const isMandatory = (element: FormElement) => !!(element.visible && element.mandatory)

/** An email address with a slip in it: nobody could write back. */
export const isWrong = ({ __type, format, visible, value }: FormElement) =>
  __type === ElementType.Text && format === 2 && !!visible && !!value && !emailValidator.isValid(value)

/** Whether every question that needs an answer has one. */
export const isDone = (root?: FormElement | null) =>
  allElements(root).every((element) => !isWrong(element) && (!isMandatory(element) || isAnswered(element)))

/** What a form says, to see whether that has changed: how often its buttons were pressed doesn't count. */
export const wordsOf = (root?: FormElement | null) =>
  JSON.stringify(root, (_, value) => (value?.__type === ElementType.Action ? undefined : value)) ?? ''
