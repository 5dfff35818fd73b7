import { allElements } from '../../model/forms/elementTree'
import type { FormElement } from '../../model/forms/formElement'

type Design = FormElement | null | undefined

/** Compares by identity first, which is fast: most fields are plain values, and a form has thousands of them. */
const differ = (one: unknown, other: unknown) => one !== other && JSON.stringify(one) !== JSON.stringify(other)
const own = ({ children, ...fields }: FormElement) => fields

/**
 * Names the elements whose answers changed, such as "design.12", so that a save doesn't overwrite answers from other devices. Returns
 * undefined when elements were added, removed or moved: then the whole design must be saved.
 */
export function changedAnswers(now: Design, before: Design) {
  const [is, was] = [allElements(now), allElements(before)]
  if (is.length !== was.length || is.some(({ id }, index) => id !== was[index].id)) return undefined
  const changed = is.filter((element, index) => differ(own(element), own(was[index])))
  return changed.every(({ id }) => id) ? changed.map(({ id }) => `design.${id}`) : undefined
}

/**
 * Copies ids and values from the server's response into the elements that were sent, even if these have moved since. Fields that were
 * edited after the request keep their new value. Returns false if a colleague has added or removed elements.
 */
export function followDesign(live: Design) {
  const nodes = allElements(live)
  return (sent: Design, answered: Design) => {
    const [was, is] = [allElements(sent), allElements(answered)]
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
