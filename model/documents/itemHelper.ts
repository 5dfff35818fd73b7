import { ElementType } from '../forms/elementType'
import type { FormElement } from '../forms/formElement'
import { roundTo } from '../measures/numbers'
import { convertFromTo } from '../measures/units'
import { ElementKind } from './elementKind'
import { ItemType, type ShoppingItem } from './shoppingItem'

let temporaryIds = 0
/** Creates an id for a line that the server has not stored yet, such as "#1". */
export const createTempId = () => `#${++temporaryIds}`
export const isTemp = ({ id }: ShoppingItem) => id === null || id === undefined || String(id).startsWith('#')

/** Returns whether the line heads a section. */
export const isItemGroup = ({ productId }: ShoppingItem) => productId === 0

/** Returns the fields of a line that name the element it belongs to. */
export const placeIn = ({ id, name, __type }: FormElement) => ({ elementId: id, groupName: name, itemSubGroupLevels: [2000 + __type] })
/** Creates the heading line of an element. */
export const headingOf = (element: FormElement): ShoppingItem => ({ ...placeIn(element), productId: 0, typeId: ItemType.Element })

/** Finds the number in `itemSubGroupLevels` between `from` and `from` + 999. */
const level = ({ itemSubGroupLevels }: ShoppingItem, from: number) =>
  itemSubGroupLevels?.find((one) => one! >= from && one! < from + 1000)

/** Returns the type of the element that the line belongs to: an ElementKind, or ElementType.Form. */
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

/** Converts a quantity in `defaultUnit` to whole pieces: 20 ft of 8 ft boards are 3. Items sold by the single unit aren't rounded. */
export function convertQuantityWithUnitToPerItem(
  quantity: Quantity, unitCategory: Text, unit: Text, unitQuantity: Quantity, defaultUnitCategory: Text, defaultUnit: Text,
) {
  // Only units of the same category can be converted.
  if (!quantity || !unitQuantity || !unitCategory || defaultUnitCategory !== unitCategory) return quantity
  const pieces = convertFromTo(quantity, defaultUnit, unit, defaultUnitCategory) / unitQuantity
  // Rounds before Math.ceil, because conversions are not exact: 5 sheets of 2.9768 sq m are 160.2103 sq ft, but these are 5.00001 sheets.
  return unitQuantity === 1 ? roundTo(pieces, 6) : Math.ceil(roundTo(pieces, 3))
}

/** Returns how many pieces are paid for the typed quantity of a line. */
export const piecesOf = ({ inputQuantity, unitCategory, unit, itemUnitCategory, itemUnit, itemUnitQuantity }: ShoppingItem) =>
  convertQuantityWithUnitToPerItem(inputQuantity, itemUnitCategory, itemUnit, itemUnitQuantity, unitCategory, unit)

const counted = ['unitCategory', 'unit', 'itemUnitCategory', 'itemUnit', 'itemUnitQuantity'] as const

/** Returns whether two versions of a line have the same quantity and units. If so, the number of billed pieces stays the same. */
export function isSameQuantity(a: ShoppingItem, b: ShoppingItem) {
  const typed = (line: ShoppingItem) => line.inputQuantity ?? line.customQuantity ?? null
  return typed(a) === typed(b) && counted.every((field) => (a[field] ?? null) === (b[field] ?? null))
}

/** Converts pieces to the unit of the line: 4 boards of 8 ft are 32 ft. */
export function piecesToInput(pieces: Quantity, { unitCategory, unit, itemUnitCategory, itemUnit, itemUnitQuantity }: ShoppingItem) {
  if (!pieces || !itemUnitQuantity || !unitCategory || itemUnitCategory !== unitCategory) return pieces
  return roundTo(convertFromTo(pieces * itemUnitQuantity, itemUnit, unit, unitCategory), 4)
}
