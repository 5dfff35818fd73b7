import { convertQuantityWithUnitToPerItem } from '../../model/documents/itemHelper'
import { changedPart } from '../../model/objects'
import { unitDuo } from '../../model/measures/units'
import type { ProductItem } from '../../model/documents/productItem'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { broadcast, type Events } from '../core/events'
import type { ItemChoice } from '../documents/lines/documentLines'
import type { ItemEntry } from './itemEntryController'
import NewProduct from './NewProduct.vue'

declare module '../core/events' {
  interface Events {
    /** Opens a template to be filled in for a document. */
    'fill-template': { templateId: number | string, projectId?: number | string | null }
  }
}

/** What the dialog answers: an entry, a template in its place, or an empty record for "Clear Selection". */
export type Selected = ItemEntry | { form: ProductItem } | Record<string, never>

/** Lets the user pick or type an item, and answers it as a line takes it; of a line that exists, what was changed. */
export async function selectProduct({ title, item, answer, ...request }: Events['select-product']) {
  analyticsService.sendEvent('show-product-selector', `itemId: ${item?.id ?? null}`)
  const { projectId } = request
  const known: Partial<ItemEntry> | undefined = item && {
    name: item.name || item.customName || '', description: item.description ?? '', tax: item.tax,
    quantity: item.inputQuantity ?? item.customQuantity ?? item.quantity ?? null, price: item.customPrice ?? item.price ?? null,
    unit: unitDuo.build(item.unitCategory, item.unit),
    product: item.productMappingId ? productOf(item.name ?? '', item) : undefined,
  }
  const chosen = await askDialog<Selected>(NewProduct, {
    title, wide: true, scrollOff: true, props: { ...request, known, editMode: !!item },
  })
  if (!chosen) analyticsService.sendEvent('close-product-selector')
  if (chosen && 'form' in chosen) {
    answer()
    return broadcast('fill-template', { templateId: chosen.form.value!.projectId!, projectId })
  }
  if (!chosen || !('name' in chosen)) return answer(chosen)
  const choice = choiceOf(chosen)
  if (!known) return answer(choice)
  answer(changedPart(choiceOf(known), choice))
}

function choiceOf({ name, description, product, quantity = null, price, unit = null, tax }: Partial<ItemEntry>): ItemChoice {
  const { productMappingId = null, customProductMappingId = null, productId = null, attributeGroupId = null } = product?.value ?? {}
  const { unitCategory: itemUnitCategory, unit: itemUnit, unitQuantity: itemUnitQuantity } = product?.value ?? {}
  const counted = unitDuo.parse(unit)
  // The line shows what is paid before the server has answered.
  const customQuantity = convertQuantityWithUnitToPerItem(
    quantity, itemUnitCategory, itemUnit, itemUnitQuantity, counted.unitCategory, counted.unit)
  return {
    customName: name, description, productId, attributeGroupId, productMappingId, customProductMappingId,
    inputQuantity: quantity, customQuantity, customPrice: price, ...counted, itemUnitCategory, itemUnit, itemUnitQuantity, tax,
  }
}

/** What a line remembers of its item, as a search would have found it. */
const productOf = (label: string, line: NonNullable<Events['select-product']['item']>): ProductItem => ({
  label,
  value: {
    productMappingId: line.productMappingId, customProductMappingId: line.customProductMappingId,
    productId: line.productId, attributeGroupId: line.attributeGroupId,
    unitCategory: line.itemUnitCategory, unit: line.itemUnit, unitQuantity: line.itemUnitQuantity,
  },
})
