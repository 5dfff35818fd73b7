import * as v from 'valibot'
import { isSameQuantity, piecesOf, placeIn } from '../../model/documents/itemHelper'
import { unitPrices, type ProductItem } from '../../model/documents/productItem'
import { ItemType, ShoppingItemOp, type ShoppingItem, type TypedPart } from '../../model/documents/shoppingItem'
import { elementsInOrder } from '../../model/forms/elementOrder'
import { allElements } from '../../model/forms/elementTree'
import { ElementType } from '../../model/forms/elementType'
import { buildData, type ElementData } from '../../model/forms/formData'
import type { FormElement } from '../../model/forms/formElement'
import { deepClone, pickAll } from '../../model/objects'
import { amount, flag, quantity, record, text } from '../../model/record'
import { check, HttpError } from '../core/httpError'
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
/** A line that a script has added, or an element of the form, which has a `propName`. */
type Wanted = v.InferOutput<typeof lineRecord> & Pick<FormElement, 'propName'>

const setRecord = record({ visible: flag, name: written(8192), text: written(65_536), quantity, price: amount })
/** Elements whose value a script can change. Others, such as pictures and addresses, hold more than a script gets to see. */
const answerable: number[] = [
  ElementType.Numeric, ElementType.Text, ElementType.Checkbox, ElementType.DateTime, ElementType.Duration, ElementType.SingleChoice,
]

/** Returns the templates in a design. */
export const formsOf = (root: FormElement): FormElement[] =>
  (root.__type === ElementType.Form ? [root] : (root.children ?? []).flatMap(formsOf))

/** Runs the script of a template with its answers, and applies the changes to the elements. */
async function runScript(form: FormElement, run: Means['run']) {
  const result = await run(form.script!, buildData(form, { keepNames: true })!.form)
  applyAnswers(form, result.form)
  return result
}

/**
 * Shows the elements that belong to the answers, after the script has failed because one is missing. Its question can be one of these
 * elements, and while it is hidden, the script would fail forever. So it runs again on a copy where such answers are filled in. Lines stay
 * hidden: one that belongs to the answer 0 could be charged although the user then enters another number.
 */
async function showElements(form: FormElement, run: Means['run']) {
  const copy = deepClone(form)
  const copied = allElements(copy)
  for (const element of copied) {
    if (element.__type === ElementType.Numeric || element.__type === ElementType.Duration) element.value ??= 0
    if (element.__type === ElementType.SingleChoice && !element.visible) element.value ??= element.choices?.[0]?.id
  }
  await runScript(copy, run).catch(() => {})
  allElements(form).forEach((element, index) => {
    if (copied[index].visible && element.__type !== ElementType.Item) element.visible = true
  })
}

/** Runs the script of a template with its answers, applies the changes to the elements, and returns the resulting lines. */
export async function calculateForm(form: FormElement, { run, find }: Means): Promise<CalculatedLine[]> {
  const result = form.script?.trim() ? await runScript(form, run).catch(async (failure) => {
    if (failure instanceof HttpError && failure.key === 'scriptNoAnswer') await showElements(form, run)
    throw failure
  }) : undefined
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
  const line: Calculated = {
    typeId: ItemType.Item, custom: ShoppingItemOp.Auto, ...placeIn(form), ...!value && { missing: wanted.selector },
    name: wanted.name ?? label, calculatedName: wanted.propName ?? wanted.name ?? wanted.selector, description: wanted.description,
    productId: value?.productId, attributeGroupId: value?.attributeGroupId,
    productMappingId: value?.productMappingId, customProductMappingId: value?.customProductMappingId,
    inputQuantity: wanted.quantity, calculatedQuantity: wanted.quantity, price: prices[0], customPrice: prices[0],
    unitCategory, unit, itemUnitCategory: value?.unitCategory, itemUnit: value?.unit, itemUnitQuantity: value?.unitQuantity,
  }
  line.quantity = line.customQuantity = piecesOf(line)
  return { line, prices: prices.length ? [Math.min(...prices), Math.max(...prices)] : [] }
}

type Fields = (keyof ShoppingItem)[]
const place: Fields = ['custom', 'elementId', 'groupName', 'itemSubGroupLevels']
const itemFields: Fields = [
  'name', 'productId', 'productMappingId', 'attributeGroupId', 'customProductMappingId', 'itemUnitCategory', 'itemUnit', 'itemUnitQuantity',
]
const priceFields: Fields = ['price', 'customPrice']
const unitFields: Fields = ['unitCategory', 'unit']
/** The fields that stay when the user has typed a part of a line. */
const typedFields: Record<TypedPart, Fields> = {
  item: [...itemFields, ...priceFields], quantity: ['inputQuantity', ...unitFields], price: ['customPrice'], description: ['description'],
}

/** Changes a line as a new calculation says, but keeps its section, what was typed, and an item that is missing now. */
function changed<Line extends ShoppingItem>(old: Line, { missing, ...calculated }: Calculated): Line {
  const typed = old.typed ?? []
  const kept = [...place, ...typed.flatMap((part) => typedFields[part])]
  if (missing) kept.push(...itemFields, ...calculated.price == null ? priceFields : [])
  // If the template names no unit, the quantity is in the unit of the item.
  if (!calculated.unitCategory && (missing || typed.includes('item'))) kept.push(...unitFields)
  const line: Line = { ...old, ...calculated, ...pickAll(old, kept) }
  const pieces = isSameQuantity(old, line) ? old.customQuantity : piecesOf(line)
  return { ...line, customQuantity: pieces, ...!typed.includes('quantity') && { quantity: pieces } }
}

/** Gives lines of the same name different names, so that each one is found again after the user has moved them. */
function numbered(lines: Calculated[]): Calculated[] {
  const times = new Map<string, number>()
  return lines.map((line) => {
    const name = line.calculatedName ?? ''
    const time = (times.get(name) ?? 0) + 1
    times.set(name, time)
    return time > 1 ? { ...line, calculatedName: `${name} #${time}` } : line
  })
}

/**
 * Merges the lines that a form has given before with those of a new calculation, by the names that the form gives them. What was typed into
 * a line stays. Everything else follows the answers, also which lines there are.
 */
export function mergeLines<Line extends ShoppingItem>(before: Line[], calculated: Calculated[]): (Line | ShoppingItem)[] {
  const left = [...before]
  const take = (name: Calculated['name']) => {
    const place = left.findIndex(({ calculatedName }) => calculatedName === name)
    return place < 0 ? undefined : left.splice(place, 1)[0]
  }
  const lines = numbered(calculated)
  const known = lines.map((line) => take(line.calculatedName))
  const merged = lines.map((line, i) => {
    // Older lines store the name that they show.
    const old = known[i] ?? take(line.name)
    if (!old) return line
    return old.custom === ShoppingItemOp.Delete ? old : changed(old, line)
  })
  // A line that was deleted by hand isn't added again by a later answer.
  return [...merged, ...left.filter(({ custom }) => custom === ShoppingItemOp.Delete)]
}
