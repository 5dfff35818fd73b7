import type { Attachment } from '../../model/attachment'
import { SearchContext } from '../../model/documents/productItem'
import type { Project } from '../../model/documents/project'
import type { AsidePanel } from '../../model/forms/asidePanel'
import type { Dashboard } from '../../model/home'
import { version } from '../../model/version'
import { authPersistence } from '../core/device/authPersistence'
import { router } from '../core/navigation/router'
import { http } from '../core/requests/http'
import { language } from '../core/texts/texts'
import { productService, type ProductSearch } from '../products/productService'

type Id = number | string | null | undefined

/** What the answers of a template come to. */
export type Calculation = Pick<Project, 'items' | 'design' | 'estimatedCost' | 'estimatedCostLow' | 'estimatedCostHigh'>

/** The categories of the catalogue, as they are walked down. */
export interface Category { productId: number, productName: string, attributeGroupId?: number, attributeGroupName?: string }
export interface CategoryList { items: Category[], path: { productId: number, name: string }[] }

/** What the server does with templates. */
export const formService = {
  calculate: ({ scene, items, ...project }: Project, projectId: Id, preferredStoreId?: number | null) =>
    http.post<Calculation>('calc', project, { projectId, preferredStoreId }),

  /** Templates alone, the own ones and those that everybody may fill in. */
  searchQuaforms: (wish: Pick<ProductSearch, 'search' | 'skip' | 'limit' | 'bannerIds'>) =>
    productService.searchProducts({ ...wish, selector: '!calc,!product,!item,quaform,team', from: SearchContext.Template }),

  /** The pictures of a question, by the group that its answer names. */
  getUploadList: (refId: number | string, type: 'form' | 'template', projectId?: Id) =>
    http.get<{ images: Attachment[] }>(`uploadlist/${refId}`, { type, projectId }),

  /** The rows of tiles beside a template or a backlog. */
  getAside(pannel: AsidePanel, path?: Id, projectId?: Id) {
    const { landing, trade } = router.currentRoute.value.query
    return http.get<{ aside: Dashboard }>(path ? `aside/${path}` : 'aside', {
      projectId, pannel, ver: version, lang: language.value,
      landing: landing ?? authPersistence.getValue('landing'), trade: trade ?? authPersistence.getValue('trade'),
    })
  },

  getCategories: (search: string) => http.get<CategoryList>('productselector', { search }),
  loadCategory: (productId: number, query: { search?: string, attributeGroupId?: number | null }) =>
    http.get<CategoryList>(`productselector/${productId}`, query),
}
