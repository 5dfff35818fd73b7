import * as v from 'valibot'
import { amount, flag, list, optionalNumber, oneOf, quantity, record, text } from '../record'
import { ItemAccess } from './productItem'

/** The labels are the texts TYPE.PRODUCT and TYPE.SERVICE. */
export enum ProductType { Product = 0, Service = 1 }

/** An item in the business's own catalogue. */
export const customItemRecord = record({
  customItemId: optionalNumber, productMappingId: optionalNumber, imageId: optionalNumber, label: text(255), description: text(2048),
  /** The code in the price list from which the item was imported. */
  shelfcode: text(255),
  typeId: oneOf(ProductType), accessRight: oneOf(ItemAccess), owned: flag,
  services: list(record({ id: optionalNumber, name: text(255) })),
  /** The category of the item. */
  productId: optionalNumber, attributeGroupId: optionalNumber,
  /** One piece holds `unitQuantity` of `itemUnitDuo`; quantities are entered in `itemDefaultUnitDuo`. */
  unitQuantity: quantity, itemUnitDuo: text(64), itemDefaultUnitDuo: text(64),
  customItemPrice: amount, customQuantity: quantity, inputQuantity: quantity,
  /** The form template that the item stands for. */
  projectId: optionalNumber,
  customName: text(512),
})
export type CustomItem = v.InferOutput<typeof customItemRecord>
