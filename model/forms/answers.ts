import { emailValidator } from '../emailValidator'
import { allElements } from './elementTree'
import { ElementType } from './elementType'
import type { FormElement } from './formElement'

const groups: number[] = [ElementType.Form, ElementType.Project, ElementType.Section, ElementType.Item]

/** Returns whether a form has nothing to show or to fill in. */
export const isEmptyForm = (root?: FormElement | null) =>
  !allElements(root).some((element) => element.visible && !groups.includes(element.__type))

/** Returns whether a question is answered. The number 0 and an unticked box are no answers. */
export function isAnswered(element?: FormElement | null) {
  if (!element) return false
  switch (element.__type) {
    case ElementType.Address: return !!(element.addressLine1 && element.city && element.state && element.zipCode)
    case ElementType.Form: case ElementType.Info: case ElementType.StaticImage: case ElementType.Action: return true
    default: return !!element.value || !!element.values?.length
  }
}

export const isMandatory = (element: FormElement) => !!(element.visible && element.mandatory)

/** Returns whether the answer to a question for an email address (format 2) is not a valid address. */
export const isWrong = ({ __type, format, visible, value }: FormElement) =>
  __type === ElementType.Text && format === 2 && !!visible && !!value && !emailValidator.isValid(value)

/** Returns whether all mandatory questions are answered and no answer is wrong. */
export const isDone = (root?: FormElement | null) =>
  allElements(root).every((element) => !isWrong(element) && (!isMandatory(element) || isAnswered(element)))

/** Returns a form as text, for finding out whether it has changed. Buttons are left out: a click on one is no change. */
export const wordsOf = (root?: FormElement | null) =>
  JSON.stringify(root, (_, value) => (value?.__type === ElementType.Action ? undefined : value)) ?? ''
