import { itemConstants } from '../../model/documents/itemConstants'
import type { ProductItem } from '../../model/documents/productItem'
import { formatUrlString } from '../../model/formatUrlString'
import { navigateToFrom } from '../core/navigation/navigation'

declare module '../core/events' {
  interface Events {
    /** A template, as tiles name it. */
    'open-form': { label: string } & ProductItem['value']
  }
}

interface Options { businessId?: number | null }

/** The templates that every business has, by the variants of a product that stand for them. */
const builtIn = new Map<number | null | undefined, string>([[139784, 'element'], [354189, 'labor']])
export const attributeGroupIdToProjectShareId = (attributeGroupId?: number | null) => builtIn.get(attributeGroupId) ?? null

/** Where an item of the catalogue is shown: its form, the own item, a product with its variant, or a price. */
export function getUrlProductItem({ label, value }: ProductItem, { businessId }: Options = {}) {
  if (!value) return undefined
  const { productId, attributeGroupId, productMappingId, customItemId, projectId } = value
  const name = formatUrlString(label ?? '')
  const template = productId === itemConstants.__productQuarrowCalc ? attributeGroupIdToProjectShareId(attributeGroupId) : null
  const path = template ? ['template', template]
    : projectId ? ['template', projectId, ...name ? [name] : []]
      : customItemId ? ['custom-item', customItemId, name]
        : productId && attributeGroupId ? ['item-group', productMappingId, productId, attributeGroupId, name]
          : productMappingId ? ['product', productMappingId, name] : []
  return { url: path.join('/'), params: businessId ? { businessId: String(businessId) } : {} }
}

/** Opens an item of the catalogue; its screen leads back here. */
export function openProductItem(item: ProductItem, options?: Options) {
  const { url, params } = getUrlProductItem(item, options) ?? {}
  if (url) navigateToFrom(`/${url}`, params)
  else console.log(`Unable to open item: ${JSON.stringify(item)}`)
}
