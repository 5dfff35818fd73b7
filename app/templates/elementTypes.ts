import { ElementType } from '../../model/forms/elementType'
import { res, sentence, type TextKey } from '../core/texts/texts'

const groups = [
  [ElementType.Item],
  [ElementType.Checkbox, ElementType.DateTime, ElementType.Duration, ElementType.Image, ElementType.Numeric, ElementType.Text],
  [ElementType.ProductSelector, ElementType.SingleChoice, ElementType.MultipleChoice, ElementType.Address],
  [ElementType.Action, ElementType.GPSLocation],
  [ElementType.Info, ElementType.StaticImage],
]
const nameOf = (type: ElementType) => res(`ELEMENT.TYPE${type}` as TextKey)

/** Returns the types of elements that a template can contain, in groups. */
export const getAllElementTypes = () => groups.map((types) => types.map((id) => ({ id, name: nameOf(id) })))

/** Returns the label of an element type, such as "Numeric Question". */
export const getElementTypeLabel = (type: ElementType) =>
  (type === ElementType.Info || type === ElementType.Item ? nameOf(type) : sentence('ELEMENT.QUESTION', nameOf(type)))
