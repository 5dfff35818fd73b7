import { isEditable, isVisible } from '../../model/accessRights'
import { itemProviderFilter } from '../../model/documents/itemProviderFilter'
import { SearchContext } from '../../model/documents/productItem'
import { itemProvider } from '../controls/search/itemProvider'
import { backHome, navigateTo } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn, validateLogin } from '../core/user/signedIn'
import { catalogueList } from './catalogueList'
import { productService } from './productService'

/** Controller of the catalogue screen. */
export function productsController() {
  useScreen({ title: 'MENU.PRODUCTS', back: backHome })
  const options = () => {
    const { allowProviderItems, forms } = getUserProfile()
    return { allowProviders: !!allowProviderItems, allowTemplates: isVisible(forms) }
  }
  const list = catalogueList('products', (wish) => productService.searchProducts({
    ...wish, selector: itemProviderFilter.build(itemProvider.value, options()), from: SearchContext.Item,
  }), () => ({ provider: itemProvider.value }))

  return {
    list, options,
    canNewItem: () => isSignedIn() && isEditable(getUserProfile().items),
    newItem: () => validateLogin(() => navigateTo('/custom-item', list.search ? { name: list.search } : {})),
  }
}
