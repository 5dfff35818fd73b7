import { onScopeDispose, watch } from 'vue'
import { isEditable, isVisible } from '../../model/accessRights'
import { itemProviderFilter } from '../../model/documents/itemProviderFilter'
import { SearchContext, type ProductItem } from '../../model/documents/productItem'
import { itemProvider } from '../controls/search/itemProvider'
import { on } from '../core/events'
import { addressParams } from '../core/navigation/addressParams'
import { backHome, changeQuery, navigateTo } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { pagedList, type ListQuery } from '../core/records/pagedList'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn, validateLogin } from '../core/user/signedIn'
import { productService } from './productService'

/** The screen of the catalogue. */
export function productsController() {
  useScreen({ title: 'MENU.PRODUCTS', back: backHome })
  const options = () => {
    const { allowProviderItems, forms } = getUserProfile()
    return { allowProviders: !!allowProviderItems, allowTemplates: isVisible(forms) }
  }

  /** The catalogue does not count what it finds: a full page may have more behind it. */
  async function ask({ filter, skip, take }: ListQuery) {
    const items = await productService.searchProducts({
      search: filter, selector: itemProviderFilter.build(itemProvider.value, options()), skip, limit: take, from: SearchContext.Item,
    })
    const total = skip + items.length + (items.length === take ? 1 : 0)
    return { [filter ? 'found' : 'all']: { items: items.map((item) => ({ ...item, id: item.value?.productMappingId })), total } }
  }
  const list = pagedList<ProductItem & { id?: number | null }>('products', ask, {
    search: addressParams().search, filters: () => ({ provider: itemProvider.value }),
  })
  watch(() => list.search, (text) => changeQuery('search', text || null, false))
  onScopeDispose(() => changeQuery('search', null, false))
  on('preferred-store-changed', list.reload)

  return {
    list, options,
    canNewItem: () => isSignedIn() && isEditable(getUserProfile().items),
    newItem: () => validateLogin(() => navigateTo('/custom-item', list.search ? { name: list.search } : {})),
  }
}
