import { unitDuo } from '../../model/measures/units'
import type { ProductItem } from '../../model/documents/productItem'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { broadcast, type Events } from '../core/events'
import type { ItemEntry } from './itemEntryController'
import NewProduct from './NewProduct.vue'

declare module '../core/events' {
  interface Events {
    /** Opens a template to be filled in for a document. */
    'fill-template': { templateId: number | string, projectId?: number | string | null }
  }
}

/** Lets the user pick or type an item, and answers it as a line takes it. */
export async function selectProduct({ title, item, projectId, options, searchItemPlaceHolder, documentTax, answer }: Events['select-product']) {
  analyticsService.sendEvent('show-product-selector', `itemId: ${item?.id ?? null}`)
  const known: Partial<ItemEntry> | undefined = item && {
    name: item.name || item.customName || '', description: item.description ?? '', tax: item.tax,
    quantity: item.inputQuantity ?? item.customQuantity ?? item.quantity ?? null, price: item.customPrice ?? item.price ?? null,
    unit: unitDuo.build(item.unitCategory, item.unit),
    product: item.productMappingId ? productOf(item.name ?? '', item) : undefined,
  }
  const chosen = await askDialog<ItemEntry | { form: ProductItem }>(NewProduct, {
    title, wide: true, props: { known, projectId, documentTax, options, placeholder: searchItemPlaceHolder, editMode: !!item },
  })
  if (!chosen) return answer()
  if ('form' in chosen) {
    answer()
    return broadcast('fill-template', { templateId: chosen.form.value!.projectId!, projectId })
  }
  const { name, description, product, quantity, price, unit, tax } = chosen
  const { productId, attributeGroupId, productMappingId, customItemId, customProductMappingId } = product?.value ?? {}
  answer({
    customName: name, description, productId: productId ?? item?.productId, attributeGroupId,
    productMappingId: productMappingId ?? customItemId, customProductMappingId,
    inputQuantity: quantity, customQuantity: quantity, customPrice: price, ...unitDuo.parse(unit), tax,
  })
}

/** What a line remembers of its item, as a search would have found it. */
const productOf = (label: string, line: NonNullable<Events['select-product']['item']>): ProductItem => ({
  label,
  value: {
    productMappingId: line.productMappingId, productId: line.productId, attributeGroupId: line.attributeGroupId,
    unitCategory: line.itemUnitCategory, unit: line.itemUnit, unitQuantity: line.itemUnitQuantity,
  },
})
