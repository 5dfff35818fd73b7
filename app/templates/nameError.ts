import { allElements } from '../../model/forms/elementTree'
import type { FormElement } from '../../model/forms/formElement'
import { res } from '../core/texts/texts'

/** Returns what is wrong with the name of an element: it is empty, or used by another element of the form. */
export function nameError(name: string | null | undefined, element: FormElement, form?: FormElement | null) {
  if (!name?.trim()) return res('BD.NAMEEMPTY')
  return allElements(form).some((other) => other !== element && other.name === name) && res('BD.NAMEDUP')
}
