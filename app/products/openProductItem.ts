import { itemConstants } from '../../model/documents/itemConstants'
import type { ProductItem } from '../../model/documents/productItem'
import { formatUrlString } from '../../model/formatUrlString'
import { navigateToFrom } from '../core/navigation/navigation'

declare module '../core/events' {
  interface Events {
    /** Opens a template; sent by the tiles of the home screen. */
    'open-form': { label: string } & ProductItem['value']
  }
}

interface Options { businessId?: number | null }

/** Built-in templates, by the attribute group that stands for them in the catalogue. */
const builtIn = new Map<number | null | undefined, string>([[139784, 'element'], [354189, 'labor']])
export const attributeGroupIdToProjectShareId = (attributeGroupId?: number | null) => builtIn.get(attributeGroupId) ?? null

/** Returns the address of an item's screen. Which screen it is depends on the ids that the item has. */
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

/** Opens the screen of a catalogue item. "Back" returns to the current screen. */
export function openProductItem(item: ProductItem, options?: Options) {
  const { url, params } = getUrlProductItem(item, options) ?? {}
  if (url) navigateToFrom(`/${url}`, params)
  else console.log(`Unable to open item: ${JSON.stringify(item)}`)
}
