import { ElementType } from '../forms/elementType'
import type { FormElement } from '../forms/formElement'
import { roundTo } from '../measures/numbers'
import { convertFromTo } from '../measures/units'
import { ElementKind } from './elementKind'
import { itemConstants } from './itemConstants'
import type { ProductItem } from './productItem'
import { ItemType, type ShoppingItem } from './shoppingItem'

let temporaryIds = 0
/** The id of a line until the server has stored it. */
export const createTempId = () => `#${++temporaryIds}`
export const isTemp = ({ id }: ShoppingItem) => id === null || id === undefined || String(id).startsWith('#')

/** Whether the line heads a section. */
export const isItemGroup = ({ productId }: ShoppingItem) => productId === 0

/** What a line says about the element that it sits in. */
export const placeIn = ({ id, name, __type }: FormElement) => ({ elementId: id, groupName: name, itemSubGroupLevels: [2000 + __type] })
/** The line that heads an element. */
export const headingOf = (element: FormElement): ShoppingItem => ({ ...placeIn(element), productId: 0, typeId: ItemType.Element })

const level = ({ itemSubGroupLevels }: ShoppingItem, from: number) =>
  itemSubGroupLevels?.find((one) => one! >= from && one! < from + 1000)

/** What kind of element the line sits in: an ElementKind, or the form of ElementType. */
export function getElementType(item: ShoppingItem): ElementKind | ElementType | null {
  const found = level(item, 2000)
  return found ? found - 2000 : null
}
export const isItemLabor = (item: ShoppingItem) => !!level(item, 3000)
export const isCustomElement = (item: ShoppingItem) => getElementType(item) === ElementKind.Custom
export const isLaborElement = (item: ShoppingItem) => getElementType(item) === ElementKind.Labor
export const isForm = (item: ShoppingItem) => getElementType(item) === ElementType.Form
export const isInCustomElement = (item: ShoppingItem) => isCustomElement(item) || isItemLabor(item)

type Text = string | null | undefined
type Quantity = number | null | undefined

/** How many pieces hold a quantity that was typed in `defaultUnit`: 20 ft of boards of 8 ft are 3. What is sold by the foot has none. */
export function convertQuantityWithUnitToPerItem(
  quantity: Quantity, unitCategory: Text, unit: Text, unitQuantity: Quantity, defaultUnitCategory: Text, defaultUnit: Text,
) {
  // Nobody turns feet into hours.
  if (!quantity || !unitQuantity || !unitCategory || defaultUnitCategory !== unitCategory) return quantity
  // 2.1 / 0.3 is a little above 7.
  const pieces = roundTo(convertFromTo(quantity, defaultUnit, unit, defaultUnitCategory) / unitQuantity, 6)
  return unitQuantity === 1 ? pieces : Math.ceil(pieces)
}

const counted = ['unitCategory', 'unit', 'itemUnitCategory', 'itemUnit', 'itemUnitQuantity'] as const

/** Whether two states of a line ask for the same quantity of the same pieces: then what was paid for it stays. */
export function isSameQuantity(a: ShoppingItem, b: ShoppingItem) {
  const typed = (line: ShoppingItem) => line.inputQuantity ?? line.customQuantity ?? null
  return typed(a) === typed(b) && counted.every((field) => (a[field] ?? null) === (b[field] ?? null))
}

/** What pieces hold, in the unit of the line: 4 boards of 8 ft are 32 ft. */
export function piecesToInput(pieces: Quantity, { unitCategory, unit, itemUnitCategory, itemUnit, itemUnitQuantity }: ShoppingItem) {
  if (!pieces || !itemUnitQuantity || !unitCategory || itemUnitCategory !== unitCategory) return pieces
  return roundTo(convertFromTo(pieces * itemUnitQuantity, itemUnit, unit, unitCategory), 4)
}

/** Whether two finds of the catalogue are one item, though they come from different searches. */
export function areSameProductItems(a: ProductItem, b: ProductItem) {
  const [one, other] = [a.value ?? {}, b.value ?? {}]
  const same = (key: 'customItemId' | 'productMappingId' | 'attributeGroupId') => !!one[key] && one[key] === other[key]
  const isTemplate = one.productId === itemConstants.__productQuarrowCalc
  return a.label === b.label && (same('customItemId') || same('productMappingId') || (isTemplate && same('attributeGroupId')))
}
