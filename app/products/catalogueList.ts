import { onScopeDispose, watch } from 'vue'
import type { ProductItem } from '../../model/documents/productItem'
import { on } from '../core/events'
import { addressParams } from '../core/navigation/addressParams'
import { changeQuery } from '../core/navigation/navigation'
import { pagedList, type ListQuery } from '../core/records/pagedList'
import type { ProductSearch } from './productService'

/** List for a screen that searches the catalogue. While the screen is open, its address contains the search text. */
export function catalogueList(
  name: string, search: (wish: Pick<ProductSearch, 'search' | 'skip' | 'limit'>) => Promise<ProductItem[]>, filters?: () => object,
) {
  /** Loads a page. The server doesn't say how many items there are: after a full page, there may be more. */
  async function ask({ filter, skip, take }: ListQuery) {
    const items = await search({ search: filter, skip, limit: take })
    const total = skip + items.length + (items.length === take ? 1 : 0)
    return { [filter ? 'found' : 'all']: { items: items.map((item) => ({ ...item, id: item.value?.productMappingId })), total } }
  }
  const list = pagedList<ProductItem & { id?: number | null }>(name, ask, { search: addressParams().search, filters })
  watch(() => list.search, (text) => changeQuery('search', text || null, false), { immediate: true })
  onScopeDispose(() => changeQuery('search', null, false))
  on('preferred-store-changed', list.reload)
  return list
}
