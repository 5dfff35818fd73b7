import { findUnit, oneUnit, type UnitName } from '../measures/units'

/** Who else sees an item of the catalogue. */
export enum ItemAccess { User = 0, Team = 1, Public = 2 }

/** Where a search of the catalogue was typed. */
export enum SearchContext { Unknown = 0, Dashboard = 1, Template = 2, Item = 3, Estimate = 10, Invoice = 11, Job = 12, Project = 13 }

type Id = number | null

/** What a search of the catalogue finds: an item with its price, or a form. */
export interface ProductItem {
  label: string
  description?: string | null
  imageId?: string | number | null
  value?: {
    /** A product of the catalogue, in one of its variants. */
    productId?: Id
    attributeGroupId?: Id
    /** An entry with its price; an own item has both ids. */
    productMappingId?: Id
    customItemId?: Id
    /** The own item that a new line is made from. */
    customProductMappingId?: Id
    /** The template behind a form. */
    projectId?: Id
    estimatedUnitPrice?: number | null
    minUnitPrice?: number | null
    maxUnitPrice?: number | null
    /** The prices are for so many of this unit. */
    unitQuantity?: number | null
    unitCategory?: string | null
    unit?: string | null
    /** In which quantities are entered. */
    defaultUnitCategory?: string | null
    defaultUnit?: string | null
    /** Where the price comes from, and how well that source is known. */
    sourceDescription?: string | null
    sourceLevel?: number | null
    accessRight?: ItemAccess | null
  } | null
}

/** One of the places that offer an item. */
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

/** Its price, or the ends of its range; nothing while none is known. */
export function unitPrices({ value }: ProductItem) {
  const { estimatedUnitPrice: price, minUnitPrice: min, maxUnitPrice: max } = value ?? {}
  if (min && max) return [min, max]
  return price && !min && !max ? [price] : []
}

export const isForm = ({ value }: ProductItem) => !!value?.projectId

/** What stands behind the price: " per 8 ft". Null for an item whose price or unit is not known. */
export function productUnitInfo({ value }: ProductItem, text: (key: UnitName | 'U.PER') => string) {
  const { estimatedUnitPrice, minUnitPrice, unitQuantity, unitCategory, unit } = value ?? {}
  if (!unitQuantity || !(estimatedUnitPrice || minUnitPrice) || !unitCategory || !unit) return null
  const entry = findUnit(unitCategory, unit)
  return entry ? ` ${text('U.PER')} ${unitQuantity === 1 ? text(oneUnit(entry)) : `${unitQuantity} ${text(entry.name)}`}` : ''
}
