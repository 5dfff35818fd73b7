import type { CustomItem } from '../../model/documents/customItem'
import { ItemAccess } from '../../model/documents/productItem'
import { selectIndustries } from '../business/selectIndustries'
import { showError } from '../core/dialogs/errors'
import { alert, confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { navigateTo } from '../core/navigation/navigation'
import { res } from '../core/texts/texts'
import { productService } from './productService'

type Id = number | string | null

interface CustomItemRequest {
  name?: string
  customQuantity?: number | null
  price?: number | null
  productMappingId?: number | null
  productId?: number | null
  attributeGroupId?: number | null
  accessRight?: ItemAccess
  /** Called with the new item; without it, the item is opened. */
  callback?: (item: CustomItem) => void
  /** Id of the line that the item is created for. */
  itemId?: Id
  projectId?: Id
  returnUrl?: string
  autoSelect?: boolean
}

declare module '../core/events' {
  interface Events {
    'new-custom-item': CustomItemRequest | undefined
  }
}

/** Shows why an item couldn't be stored. */
export function handleCustomItemError(failure: unknown) {
  const { status } = failure as { status?: number }
  if (status === 403) return alert({ msg: res('QV.SHOWROOMMUSTEXISTS') })
  if (status === 409) return alert({ msg: res('BD.NAMEDUP') })
  return showError(failure)
}

/** Asks for confirmation before an item becomes public. */
export const confirmPublishItem = () =>
  confirm({ caption: res('QV.WARNING'), msg: res('QV.CONFIRMPUBLICITEM'), yesText: 'QV.PUBLISH', noText: 'QV.CANCEL' })

/** Lets the user tick the trades of an item. Each click is stored at once; `take` receives the current trades. */
export function chooseTrades({ customItemId, services }: CustomItem, take: (services: CustomItem['services']) => void) {
  selectIndustries({
    selectedServices: services,
    add: ({ id }) => productService.addService(customItemId!, id).then(take),
    drop: ({ id }) => productService.dropService(customItemId!, id).then(take),
  })
}

/** Creates an item from what the user has typed, and opens it. If an item of that name exists, it is used instead. */
export async function newCustomItem(request?: CustomItemRequest) {
  if (!request) return
  const { name: label, price: customItemPrice, accessRight = ItemAccess.Team, callback, itemId, projectId, returnUrl, autoSelect } = request
  const { customQuantity, productMappingId, productId, attributeGroupId } = request
  try {
    const item = await underWait(() => productService.createCustomItem({
      label, customQuantity, customItemPrice, productMappingId, productId, attributeGroupId, accessRight, unitQuantity: 1,
    }, { softCreate: true }))
    if (callback) return callback(item)
    const query = Object.entries({ itemId, projectId, returnUrl, autoSelect }).filter(([, value]) => value !== undefined && value !== null)
    navigateTo(`/custom-item/${item.customItemId}`, Object.fromEntries(query.map(([name, value]) => [name, String(value)])))
  } catch (failure) {
    handleCustomItemError(failure)
  }
}
