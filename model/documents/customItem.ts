import * as v from 'valibot'
import { flag, list, number, oneOf, record, text } from '../record'
import { ItemAccess } from './productItem'

/** Its label is TYPE.PRODUCT or TYPE.SERVICE. */
export enum ProductType { Product = 0, Service = 1 }

/** An item of the own catalogue. */
export const customItemRecord = record({
  customItemId: number, productMappingId: number, label: text(255), description: text(2048),
  typeId: oneOf(ProductType), accessRight: oneOf(ItemAccess), owned: flag,
  services: list(record({ id: number, name: text(255) })),
  /** The category that it is filed under. */
  productId: number, attributeGroupId: number,
  /** One piece holds `unitQuantity` of `itemUnitDuo`; quantities are entered in `itemDefaultUnitDuo`. */
  unitQuantity: number, itemUnitDuo: text(64), itemDefaultUnitDuo: text(64),
  customItemPrice: number, customQuantity: number, inputQuantity: number,
  /** The form that it stands for. */
  projectId: number,
  customName: text(512),
})
export type CustomItem = v.InferOutput<typeof customItemRecord>
