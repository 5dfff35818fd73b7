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
    /** Opens a template to fill it in for a document. */
    'fill-template': { templateId: number | string, projectId?: number | string | null }
  }
}

/** Result of the dialog: an entry, a template instead of an item, or an empty record for "Clear Selection". */
export type Selected = ItemEntry | { form: ProductItem } | Record<string, never>

/** Lets the user choose or type an item, and passes it to `answer` as fields of a line; for an existing line, only the changed fields. */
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
  // Calculated here, so that the line shows its amount before the server has responded.
  const customQuantity = convertQuantityWithUnitToPerItem(
    quantity, itemUnitCategory, itemUnit, itemUnitQuantity, counted.unitCategory, counted.unit)
  return {
    customName: name, description, productId, attributeGroupId, productMappingId, customProductMappingId,
    inputQuantity: quantity, customQuantity, customPrice: price, ...counted, itemUnitCategory, itemUnit, itemUnitQuantity, tax,
  }
}

/** Returns the catalogue item of a line in the form of a search result. */
const productOf = (label: string, line: NonNullable<Events['select-product']['item']>): ProductItem => ({
  label,
  value: {
    productMappingId: line.productMappingId, customProductMappingId: line.customProductMappingId,
    productId: line.productId, attributeGroupId: line.attributeGroupId,
    unitCategory: line.itemUnitCategory, unit: line.itemUnit, unitQuantity: line.itemUnitQuantity,
  },
})
