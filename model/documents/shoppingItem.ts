import type * as v from 'valibot'
import { amount, flag, id, list, optionalNumber, oneOf, part, quantity, record, requiredText, text, word } from '../record'
import { taxRecord } from './tax'

/** Origin of a line: calculated by a template, added by hand, changed by hand, deleted by hand. */
export enum ShoppingItemOp { Auto = 0, Add = 1, Update = 2, Delete = 3 }

/** Type of a line. Info lines show only a text, across the whole width of the list. */
export enum ItemType { Item = 1, Task = 2, Element = 3, Info = 4 }

/** What a user can type or choose in a line that a form gives. */
const typedPart = word(['item', 'quantity', 'price', 'description'])
export type TypedPart = v.InferOutput<typeof typedPart>

/** A line of a document. With `productId` 0 it is the heading of the section `elementId`. */
export const shoppingItemRecord = record({
  /** "#" and a number until the server has stored the line. */
  id, typeId: oneOf(ItemType), custom: oneOf(ShoppingItemOp),
  /** `name` comes from the catalogue, `customName` was typed. */
  name: text(512), customName: text(512), description: text(8192),
  /**
   * The form that gives this line, and the name that it gives to it. The next calculation finds the line by them, even if the user has
   * renamed the line or moved it to another section.
   */
  calculatedIn: optionalNumber, calculatedName: text(1024),
  /** The parts of such a line that the user has typed. New answers in the form change all others. */
  typed: list(typedPart),
  /** What `inputQuantity` would be if the user hadn't typed it. */
  calculatedQuantity: quantity,
  productId: optionalNumber, productMappingId: optionalNumber, attributeGroupId: optionalNumber, customProductMappingId: optionalNumber,
  elementId: optionalNumber, groupName: text(8192), itemSubGroupLevels: list(optionalNumber),
  /** `inputQuantity` is what was typed, in the line's unit; `customQuantity` the pieces that are paid. */
  quantity, customQuantity: quantity, inputQuantity: quantity,
  /** `price` is the catalogue's, `customPrice` the one that counts. */
  price: amount, customPrice: amount,
  unitCategory: text(32), unit: text(32),
  /** The hours come from the timesheet and weren't typed. */
  isClocked: flag,
  /** One piece holds `itemUnitQuantity` of this unit. */
  itemUnitCategory: text(32), itemUnit: text(32), itemUnitQuantity: quantity,
  order: optionalNumber,
  /** Taxes of this line alone; without them, those of the document apply. */
  tax: part(taxRecord),
  readOnly: flag,
  /** "closed" when the line is checked off on a job. */
  status: text(32),
  priceSourceDescription: text(512), priceSourceProductUrl: text(8192),
  /** What the line bills: hours, expenses or mileages, as "worklog 5", or a job and its estimates: "project 7", "estimate 3". */
  entries: list(requiredText(32)),
  // Computed by the totals
  markup: optionalNumber, priceWithMarkup: optionalNumber, discount: optionalNumber, itemTaxTotal: optionalNumber,
  // Only in the page: what is selected in the list
  selected: flag, groupSelected: flag,
})
export type ShoppingItem = v.InferOutput<typeof shoppingItemRecord>

/** The section that new lines go to. */
export interface GroupSelection { elementId?: number | null, name?: string | null }
