import type * as v from 'valibot'
import { amount, flag, id, list, optionalNumber, oneOf, part, quantity, record, requiredText, text } from '../record'
import { taxRecord } from './tax'

/** How a line came about: calculated by a template, added by hand, changed by hand, removed by hand. */
export enum ShoppingItemOp { Auto = 0, Add = 1, Update = 2, Delete = 3 }

/** Info lines are no rows of the list. */
export enum ItemType { Item = 1, Task = 2, Element = 3, Info = 4 }

/** A line of a document. One with `productId` 0 heads the section of its `elementId`. */
export const shoppingItemRecord = record({
  /** "#" and a number until the server has stored it. */
  id, typeId: oneOf(ItemType), custom: oneOf(ShoppingItemOp),
  /** Of the catalogue's item; `customName` was typed. */
  name: text(512), customName: text(512), description: text(8192),
  productId: optionalNumber, productMappingId: optionalNumber, attributeGroupId: optionalNumber, customProductMappingId: optionalNumber,
  elementId: optionalNumber, groupName: text(8192), itemSubGroupLevels: list(optionalNumber),
  /** `inputQuantity` is what was typed, in the line's unit; `customQuantity` the pieces that are paid. */
  quantity, customQuantity: quantity, inputQuantity: quantity,
  /** `price` is the catalogue's, `customPrice` the one that counts. */
  price: amount, customPrice: amount,
  unitCategory: text(32), unit: text(32),
  /** Its hours come from the timesheet, not from somebody who typed them. */
  isClocked: flag,
  /** One piece holds `itemUnitQuantity` of this unit. */
  itemUnitCategory: text(32), itemUnit: text(32), itemUnitQuantity: quantity,
  order: optionalNumber,
  /** Without one the document's applies. */
  tax: part(taxRecord),
  readOnly: flag,
  /** "closed" once it is checked off on a job. */
  status: text(32),
  priceSourceDescription: text(512), priceSourceProductUrl: text(8192),
  /** The hours, expenses or mileages that it bills, as "worklog 5", or the job and its estimates: "project 7", "estimate 3". */
  entries: list(requiredText(32)),
  // Computed by the totals
  markup: optionalNumber, priceWithMarkup: optionalNumber, discount: optionalNumber, itemTaxTotal: optionalNumber,
  // In the list only
  selected: flag, groupSelected: flag,
})
export type ShoppingItem = v.InferOutput<typeof shoppingItemRecord>

/** The section that new lines go to. */
export interface GroupSelection { elementId?: number | null, name?: string | null }
