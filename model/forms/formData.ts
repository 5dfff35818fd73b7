import { generateUniqueName } from './elementTree'
import { ElementType } from './elementType'
import type { FormElement } from './formElement'

/** An element as scripts read it: its fields, and its children under their property names. */
export type ElementData = Record<string, unknown>

/**
 * Returns the answers of a form as scripts read them: form.width.value. Also names the properties of all elements after their labels. With
 * `keepNames`, existing names stay, so that a script finds an element again after changing its label.
 */
export function buildData(root?: FormElement | null, { keepNames = false } = {}) {
  return root ? { form: withChildren(root, keepNames) } : undefined
}

function withChildren(element: FormElement, keepNames: boolean) {
  const data = elementData(element)
  for (const child of element.children ?? []) {
    child.propName = uniquePropName(child, data, keepNames)
    data[child.propName] = withChildren(child, keepNames)
  }
  return data
}

/** Returns the property name for a label: "Width of the room (ft)" gives width_of_the_room_ft_ */
export function createDefaultPropName(name?: string | null) {
  const words = (name || '_').toLowerCase().split(' ').slice(0, 5).join(' ')
  return words.replace(/[^a-z0-9]+/g, '_').replace(/^(?=\d)/, '_')
}

function uniquePropName({ name, propName, customPropName }: FormElement, parent: ElementData, keepNames: boolean) {
  const isNamed = customPropName || (keepNames && propName)
  const wished = name && !isNamed ? createDefaultPropName(name) : propName
  return generateUniqueName((taken) => taken === '__proto__' || Object.hasOwn(parent, taken), wished || 'answer')
}

function elementData(element: FormElement): ElementData {
  const { __type: type, visible, name, description } = element
  return { type, visible, name, description, ...answerOf(element) }
}

function answerOf(element: FormElement) {
  const { __type, value, values, latitude, longitude, action, executeOn, options, quantity, price, text } = element
  switch (__type) {
    case ElementType.Numeric: case ElementType.Text: case ElementType.Checkbox: case ElementType.DateTime: case ElementType.Duration:
      // An emptied text field has no answer.
      return { value: value === '' ? null : value }
    case ElementType.SingleChoice: return { value: chosen(element, value) }
    case ElementType.MultipleChoice: return { values: values?.map((id) => chosen(element, id)).filter((id) => id !== undefined) ?? [] }
    case ElementType.ProductSelector: return { values: values ?? [] }
    case ElementType.Image: return { value: !!value }
    case ElementType.GPSLocation: return { value: !!value, latitude, longitude }
    case ElementType.Action: return { action, executeOn, options }
    case ElementType.Item: return { quantity, price }
    case ElementType.Info: return { text }
  }
}

/** Returns the id of a choice, as a number when it is a whole number. */
function chosen({ choices }: FormElement, value: unknown) {
  const id = choices?.find((choice) => choice.id === String(value))?.id.trim()
  return String(parseInt(id ?? '')) === id ? Number(id) : id
}
