import * as v from 'valibot'
import { convertQuantityWithUnitToPerItem, isSameQuantity, placeIn } from '../../model/documents/itemHelper'
import { unitPrices, type ProductItem } from '../../model/documents/productItem'
import { ItemType, ShoppingItemOp, type ShoppingItem } from '../../model/documents/shoppingItem'
import { elementsInOrder } from '../../model/forms/elementOrder'
import { allElements } from '../../model/forms/elementTree'
import { ElementType } from '../../model/forms/elementType'
import { buildData, type ElementData } from '../../model/forms/formData'
import type { FormElement } from '../../model/forms/formElement'
import { amount, flag, quantity, record, text } from '../../model/record'
import { check } from '../core/refusal'
import type { ScriptResult } from './scriptRunner'

/** The functions that a calculation needs, for one caller. */
interface Means {
  run: (script: string, form: ElementData) => Promise<ScriptResult>
  /** Returns the items of the catalogue that match a selector and that the caller may see, the best ones first. */
  find: (selector: string) => Promise<ProductItem[]>
}

/** `missing` names an item that the catalogue doesn't have, or that only a colleague may see. */
type Calculated = ShoppingItem & { missing?: string | null }
/** A line with the lowest and the highest price that the catalogue has for it. */
export interface CalculatedLine { line: Calculated, prices: number[] }

/** A text from a script, which can also set a number: form.note.text = area */
const written = (length: number) => v.nullish(v.pipe(v.union([v.string(), v.number()]), v.transform(String), v.maxLength(length)))
const lineRecord = record({
  name: written(512), description: written(8192), quantity, price: amount, unitCategory: text(32), unit: text(32),
  selector: written(1024),
})
type Wanted = v.InferOutput<typeof lineRecord>

const setRecord = record({ visible: flag, name: written(8192), text: written(65_536), quantity, price: amount })
/** Elements whose value a script can change. Others, such as pictures and addresses, hold more than a script gets to see. */
const answerable: number[] = [
  ElementType.Numeric, ElementType.Text, ElementType.Checkbox, ElementType.DateTime, ElementType.Duration, ElementType.SingleChoice,
]

/** Returns the templates in a design. */
export const formsOf = (root: FormElement): FormElement[] =>
  (root.__type === ElementType.Form ? [root] : (root.children ?? []).flatMap(formsOf))

/** Runs the script of a template with its answers, applies the changes to the elements, and returns the resulting lines. */
export async function calculateForm(form: FormElement, { run, find }: Means): Promise<CalculatedLine[]> {
  const data = buildData(form, { keepNames: true })!.form
  const result = form.script?.trim() ? await run(form.script, data) : undefined
  if (result) applyAnswers(form, result.form)
  const items = elementsInOrder(form).filter(({ __type, visible }) => __type === ElementType.Item && visible)
  const added = check(v.array(lineRecord), result?.items ?? [])
  const found = new Map<string, ProductItem[]>()
  for (const { selector } of [...items, ...added]) if (selector && !found.has(selector)) found.set(selector, await find(selector))
  return [...items, ...added].map((wanted) => lineOf(form, wanted, found.get(wanted.selector ?? '') ?? []))
}

function applyAnswers(element: FormElement, changes: ElementData) {
  const { value, ...fields } = changes
  for (const child of element.children ?? []) {
    const inside = fields[child.propName!] as ElementData | undefined
    delete fields[child.propName!]
    if (inside) applyAnswers(child, inside)
  }
  Object.assign(element, check(setRecord, fields))
  if (value === undefined || !answerable.includes(element.__type)) return
  element.value = value === false ? null : element.__type === ElementType.SingleChoice ? String(value) : value as FormElement['value']
}

/** Returns the name of an item that was chosen in a form, such as "#61", also if it was deleted. Other selectors are names already. */
const nameIn = (form: FormElement, selector?: string | null) =>
  allElements(form).map(({ names }) => names?.[selector ?? '']).find(Boolean) ?? selector

function lineOf(form: FormElement, wanted: Wanted, found: ProductItem[]): CalculatedLine {
  const [{ label, value } = { label: nameIn(form, wanted.selector), value: null }] = found
  // An item without a price must not get that of another item. The price 0 is one: for a free visit, for example.
  const hasPrice = !!found.length && unitPrices(found[0]).length > 0
  const known = hasPrice ? found.flatMap(unitPrices) : value?.estimatedUnitPrice === 0 ? [0] : []
  const prices = wanted.price == null ? known : [wanted.price]
  const [unitCategory, unit] = wanted.unitCategory || !value
    ? [wanted.unitCategory, wanted.unit]
    : [value.defaultUnitCategory ?? value.unitCategory, value.defaultUnit ?? value.unit]
  const pieces = convertQuantityWithUnitToPerItem(
    wanted.quantity, value?.unitCategory, value?.unit, value?.unitQuantity, unitCategory, unit)
  const line = {
    typeId: ItemType.Item, custom: ShoppingItemOp.Auto, ...placeIn(form), ...!value && { missing: wanted.selector },
    name: wanted.name ?? label, calculatedName: wanted.name ?? wanted.selector, description: wanted.description,
    productId: value?.productId, attributeGroupId: value?.attributeGroupId,
    productMappingId: value?.productMappingId, customProductMappingId: value?.customProductMappingId,
    inputQuantity: wanted.quantity, quantity: pieces, customQuantity: pieces,
    price: prices[0], customPrice: prices[0],
    unitCategory, unit, itemUnitCategory: value?.unitCategory, itemUnit: value?.unit, itemUnitQuantity: value?.unitQuantity,
  }
  return { line, prices: prices.length ? [Math.min(...prices), Math.max(...prices)] : [] }
}

const kept = ['id', 'order', 'customName', 'status'] as const
const pieces = ['quantity', 'customQuantity'] as const
const texts = ['custom', 'tax', 'description', 'productId', 'productMappingId', 'attributeGroupId', 'customProductMappingId'] as const
const amounts = ['customQuantity', 'inputQuantity', 'unitCategory', 'unit', 'itemUnitCategory', 'itemUnit', 'itemUnitQuantity'] as const
const pick = (line: ShoppingItem, fields: readonly (keyof ShoppingItem)[]) =>
  Object.fromEntries(fields.map((field) => [field, line[field]]))

/** A calculated line has its calculated quantity and price beside those that count, so a difference shows which of them were typed. */
const isQuantityTyped = ({ custom, quantity, customQuantity }: ShoppingItem) =>
  custom === ShoppingItemOp.Update && (quantity ?? null) !== (customQuantity ?? null)
const isPriceTyped = ({ custom, price, customPrice }: ShoppingItem) =>
  custom === ShoppingItemOp.Update && (customPrice == null || customPrice !== price)

const itemFields = [
  'name', 'productId', 'productMappingId', 'attributeGroupId', 'customProductMappingId', 'itemUnitCategory', 'itemUnit', 'itemUnitQuantity',
] as const
/** Completes a line whose item is missing with what the document already knows about this item. */
function withItemOf(old: ShoppingItem, line: Calculated): ShoppingItem {
  if (!line.missing) return line
  const { unitCategory, unit } = line.unitCategory ? line : old
  const known: ShoppingItem = { ...line, ...pick(old, itemFields), unitCategory, unit }
  const count = convertQuantityWithUnitToPerItem(
    line.inputQuantity, known.itemUnitCategory, known.itemUnit, known.itemUnitQuantity, unitCategory, unit)
  return { ...known, quantity: count, customQuantity: count, price: line.price ?? old.price, customPrice: line.customPrice ?? old.price }
}

/**
 * Merges the lines of a template with those of a new calculation, by the names that the template has given them. What was typed is kept, as
 * are deletions, and lines that were added by hand. A line that the template no longer gives stays only if its quantity was typed.
 */
export function mergeLines<Line extends ShoppingItem>(before: Line[], calculated: Calculated[]): (Line | ShoppingItem)[] {
  const left = [...before]
  const merged = calculated.map((added) => {
    const place = left.findIndex(({ custom, productId, name, calculatedName }) => custom !== ShoppingItemOp.Add && productId !== 0
      && (calculatedName ? calculatedName === (added.calculatedName ?? added.name) : name === added.name))
    if (place < 0) return added
    const [old] = left.splice(place, 1)
    if (old.custom === ShoppingItemOp.Delete) return old
    const line = withItemOf(old, added)
    return {
      ...line, ...pick(old, kept), ...old.custom === ShoppingItemOp.Update && pick(old, texts),
      ...isQuantityTyped(old) ? pick(old, amounts) : isSameQuantity(old, line) && pick(old, pieces),
      ...isPriceTyped(old) && { customPrice: old.customPrice },
    }
  })
  const isOver = (line: Line) => line.productId !== 0
    && (line.custom === ShoppingItemOp.Auto || (line.custom === ShoppingItemOp.Update && !isQuantityTyped(line)))
  return [...merged, ...left.filter((line) => !isOver(line))]
}
