import { allElements } from '../../model/forms/elementTree'
import type { FormElement } from '../../model/forms/formElement'

type Design = FormElement | null | undefined

/** Compares by identity first, which is fast: most fields are plain values, and a form has thousands of them. */
const differ = (one: unknown, other: unknown) => one !== other && JSON.stringify(one) !== JSON.stringify(other)
const own = ({ children, ...fields }: FormElement) => fields
/** Returns the names of the fields that differ. Compares field by field, because the server may send them in another order. */
const changedFields = (now: FormElement, before: FormElement) =>
  (Object.keys(own({ ...before, ...now })) as (keyof FormElement)[]).filter((field) => differ(now[field], before[field]))
/** Fields that a script can change after the answer to another question. */
const look: (keyof FormElement)[] = ['visible', 'name', 'text']
const isLook = (field: keyof FormElement) => look.includes(field)

/**
 * Names the elements whose answers changed, such as "design.12", so that a save doesn't overwrite answers from other devices. If a script
 * has shown or renamed an element, this is "design.12.look": somebody else may have answered it. Returns undefined when elements were
 * added, removed or moved: then the whole design must be saved.
 */
export function changedAnswers(now: Design, before: Design) {
  const [is, was] = [allElements(now), allElements(before)]
  if (is.length !== was.length || is.some(({ id }, index) => id !== was[index].id)) return undefined
  const changed = is.map((element, index) => ({ id: element.id, fields: changedFields(element, was[index]) }))
    .filter(({ fields }) => fields.length)
  if (!changed.every(({ id }) => id)) return undefined
  return changed.flatMap(({ id, fields }) => [
    ...fields.every(isLook) ? [] : [`design.${id}`], ...fields.some(isLook) ? [`design.${id}.look`] : [],
  ])
}

/**
 * Copies ids and values that the server has changed into the elements of the page, even if these have moved during the request. `former` is
 * the design without these changes: as it was sent or, if it wasn't, as the page knows it from the server. Fields with unsaved changes keep
 * their value. Returns false if a colleague has added or removed elements.
 */
export function followDesign(live: Design) {
  const nodes = allElements(live)
  return (former: Design, answered: Design) => {
    const [was, is] = [allElements(former), allElements(answered)]
    if (is.length !== nodes.length) return false
    nodes.forEach((node, index) => {
      const before: Record<string, unknown> = { ...was[index] }
      for (const [key, value] of Object.entries(own(is[index]))) {
        const field = key as keyof FormElement
        if (differ(value, before[key]) && !differ(node[field], before[key])) node[field] = value as never
      }
    })
    return true
  }
}
