import { findUnit, oneUnit, type UnitName } from '../measures/units'

/** Who can see an item of the catalogue. */
export enum ItemAccess { User = 0, Team = 1, Public = 2 }

/** The screen from which the catalogue is searched. */
export enum SearchContext { Unknown = 0, Dashboard = 1, Template = 2, Item = 3, Estimate = 10, Invoice = 11, Job = 12, Project = 13 }

type Id = number | null

/** A result of a search in the catalogue: an item with its price, or a form. */
export interface ProductItem {
  label: string
  description?: string | null
  imageId?: string | number | null
  value?: {
    /** A product of the catalogue, in one of its variants. */
    productId?: Id
    attributeGroupId?: Id
    /** The entry with its price; only own items have a `customItemId`, too. */
    productMappingId?: Id
    customItemId?: Id
    /** The own item that a new line is made from. */
    customProductMappingId?: Id
    /** The template of a form. */
    projectId?: Id
    estimatedUnitPrice?: number | null
    minUnitPrice?: number | null
    maxUnitPrice?: number | null
    /** The prices apply to `unitQuantity` of this unit, such as 8 ft. */
    unitQuantity?: number | null
    unitCategory?: string | null
    unit?: string | null
    /** The unit in which quantities are entered. */
    defaultUnitCategory?: string | null
    defaultUnit?: string | null
    /** Where the price comes from, and how reliable this source is. */
    sourceDescription?: string | null
    sourceLevel?: number | null
    accessRight?: ItemAccess | null
  } | null
}

/** A business or store that offers an item. */
export interface ItemSource {
  imageId?: string | number | null
  productMappingId?: Id
  owned?: boolean | null
  url?: string | null
  businessId?: Id
  productId?: Id
  attributeGroupId?: Id
  title?: string | null
  estimatedUnitPrice?: number | null
  minUnitPrice?: number | null
  maxUnitPrice?: number | null
  storeName?: string | null
}

/** Returns the price of an item, or its lowest and highest price; an empty list when no price is known. */
export function unitPrices({ value }: ProductItem) {
  const { estimatedUnitPrice: price, minUnitPrice: min, maxUnitPrice: max } = value ?? {}
  if (min && max) return [min, max]
  return price && !min && !max ? [price] : []
}

export const isForm = ({ value }: ProductItem) => !!value?.projectId

/** Returns the text after the price: " per 8 ft". Null for an item without a known price or unit. */
export function productUnitInfo({ value }: ProductItem, text: (key: UnitName | 'U.PER') => string) {
  const { estimatedUnitPrice, minUnitPrice, unitQuantity, unitCategory, unit } = value ?? {}
  if (!unitQuantity || !(estimatedUnitPrice || minUnitPrice) || !unitCategory || !unit) return null
  const entry = findUnit(unitCategory, unit)
  return entry ? ` ${text('U.PER')} ${unitQuantity === 1 ? text(oneUnit(entry)) : `${unitQuantity} ${text(entry.name)}`}` : ''
}
