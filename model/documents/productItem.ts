import { allUnits, type UnitEntry } from '../measures/units'

/** Who else sees an item of the catalogue. */
export enum ItemAccess { User = 0, Team = 1, Public = 2 }

/** What a search of the catalogue finds: an item with its price, or a form. */
export interface ProductItem {
  label: string
  description?: string | null
  imageId?: string | number | null
  value?: {
    estimatedUnitPrice?: number | null
    minUnitPrice?: number | null
    maxUnitPrice?: number | null
    /** The prices are for so many of this unit. */
    unitQuantity?: number | null
    unitCategory?: string | null
    unit?: string | null
    /** Where the price comes from, and how well that source is known. */
    sourceDescription?: string | null
    sourceLevel?: number | null
    accessRight?: ItemAccess | null
  } | null
}

/** Its price, or the ends of its range; nothing while none is known. */
export function unitPrices({ value }: ProductItem) {
  const { estimatedUnitPrice: price, minUnitPrice: min, maxUnitPrice: max } = value ?? {}
  if (min && max) return [min, max]
  return price && !min && !max ? [price] : []
}

/** What stands behind the price: " per 8 ft". Null for an item whose price or unit is not known. */
export function productUnitInfo({ value }: ProductItem, text: (key: UnitEntry['name'] | 'U.PER') => string) {
  const { estimatedUnitPrice, minUnitPrice, unitQuantity, unitCategory, unit } = value ?? {}
  if (!unitQuantity || !(estimatedUnitPrice || minUnitPrice) || !unitCategory || !unit) return null
  const entry = allUnits.find((known) => known.category === unitCategory && known.unit === unit)
  return entry ? ` ${text('U.PER')} ${unitQuantity === 1 ? '' : `${unitQuantity} `}${text(entry.name)}` : ''
}
