import { computed, nextTick, reactive } from 'vue'
import { isEditable } from '../../model/accessRights'
import { ProductType, type CustomItem } from '../../model/documents/customItem'
import { itemConstants } from '../../model/documents/itemConstants'
import { ItemAccess, type ItemSource } from '../../model/documents/productItem'
import { ShoppingItemOp } from '../../model/documents/shoppingItem'
import { allUnits, unitDuo } from '../../model/measures/units'
import { showError } from '../core/dialogs/errors'
import { confirmDelete, deleteQuestion } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { broadcast, hasListener, on } from '../core/events'
import { addressParams } from '../core/navigation/addressParams'
import { updateTitle } from '../core/navigation/head'
import { navigateTo } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { createOnce } from '../core/records/createOnce'
import { askBeforeLeaving } from '../core/records/leaving'
import { savedRecord } from '../core/records/savedRecord'
import { res, type TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn, validateLogin } from '../core/user/signedIn'
import { formService } from '../templates/formService'
import { chooseTrades, confirmPublishItem, handleCustomItemError } from './customItemActions'
import { isAdministrator } from './isAdministrator'
import { itemLine } from './itemLine'
import { productService } from './productService'

const hour = 'time-h'
const documents = [['QV.CREATEINVOICE', 'new-invoice'], ['QV.CREATEESTIMATE', 'new-estimate'], ['QV.CREATEJOB', 'new-job']] as const

/** Controller of the screen of a catalogue item. If it was opened from a line of a document, that line is changed, too. */
export function customItemController() {
  const address = addressParams()
  const { customItemId: id, productId, attributeGroupId, projectId, name = '', returnUrl, autoSelect } = address

  const once = createOnce()
  const saved = savedRecord<CustomItem & { id?: number }>({
    isNew: ({ customItemId }) => !customItemId,
    async update(sent, modified) {
      const { customItemId } = await (sent.customItemId
        ? productService.saveCustomItem(sent, { projectId, modified: modified.join('|') })
        : once((requestKey) => productService.createCustomItem(sent, { requestKey })))
      return { customItemId }
    },
  })
  saved.record.value = {
    label: name, unitQuantity: 1, itemUnitDuo: null, itemDefaultUnitDuo: null, typeId: ProductType.Product, accessRight: ItemAccess.User,
  }
  if (id) saved.forgetChanges()
  const item: CustomItem = saved.record.value
  const view = reactive({ item, isLoaded: false, category: '', product: undefined as { description?: string, sources: ItemSource[] } | undefined })
  const line = itemLine(item, address as Parameters<typeof itemLine>[1])
  let accessBefore = item.accessRight

  /** Returns the edited values as text, to notice changes by the user. Name and price of the line don't count, although they are saved. */
  const state = () => JSON.stringify([item, line.view])
  let stored = state()
  const forgetChanges = () => { stored = state() }
  const isChanged = () => stored !== state()
  askBeforeLeaving(isChanged)

  const back = useScreen({
    titleLong: () => item.label || res('ITEMS.ITEM'),
    // `returnUrl` already contains its query.
    back: () => navigateTo(returnUrl ?? '/products', {}),
  })
  function leave(label?: string | null) {
    forgetChanges()
    back()
    if (label && autoSelect) nextTick(() => broadcast('auto-complete-select', label))
  }

  const group = { productId, attributeGroupId }
  const loadProduct = () => productService.getProduct(id!, group).then((product) => { view.product = product }, showError)
  async function loadCategory() {
    const { productId: category, attributeGroupId } = item
    const { path = [] } = category ? await formService.loadCategory(category, { attributeGroupId }) : {}
    view.category = path.map(({ name }) => name).join(' / ')
  }

  async function load() {
    try {
      const [found] = await underWait(() => Promise.all([id ? productService.getCustomItem(id, group) : undefined, line.load()]))
      if (found) saved.take(found)
      // Changing an item of somebody else creates an own item.
      if (found && !found.owned) item.accessRight = ItemAccess.User
      accessBefore = item.accessRight
      line.apply()
      forgetChanges()
      view.isLoaded = true
      updateTitle(item.label)
      loadCategory().catch(showError)
    } catch (failure) {
      leave()
      showError(failure)
    }
  }
  load()

  /** Loads changes made by others. If that fails, the item stays as it is. */
  async function renew() {
    let isEdited = true
    await saved.renew(async () => {
      const found = await productService.getCustomItem(id!, group)
      isEdited = isChanged()
      return found
    }).catch(() => {})
    if (!isEdited) forgetChanges()
  }
  if (id) {
    on('seen-again', () => { if (view.isLoaded) renew() })
    loadProduct()
    on('preferred-store-changed', loadProduct)
  }

  async function save() {
    const isPublished = item.accessRight === ItemAccess.Public && accessBefore !== ItemAccess.Public
    if (isPublished && !await confirmPublishItem()) return
    try {
      await underWait(saved.save)
      accessBefore = item.accessRight
    } catch (failure) {
      return handleCustomItemError(failure)
    }
    await underWait(line.store).then(() => leave(item.label), (failure) => showError(failure, { retry: save }))
  }

  /** Removes only the line if the item was opened from one: the item stays in the catalogue. */
  async function remove() {
    if (!await confirmDelete({ confirmMsg: deleteQuestion(item.label) })) return
    const removeStored = () => (line.exists() ? line.remove() : productService.deleteCustomItem(item.customItemId!))
    await underWait(removeStored).then(() => leave(), showError)
  }

  const unitOptions = (each: TextKey, only?: string | null) => allUnits
    .filter(({ category }) => !category || only === undefined || category === only)
    .map(({ category, unit, name }) => ({ id: unitDuo.build(category, unit), name: res(category ? name : each) }))
    .sort((one, other) => (one.id ? 1 : 0) - (other.id ? 1 : 0) || one.name.localeCompare(other.name))
  const categoryOf = (duo?: string | null) => unitDuo.parse(duo).unitCategory

  /** Makes the unit of one piece also the default unit for quantities, until the user chooses another one. */
  function changeItemUnitForOneItem() {
    item.itemDefaultUnitDuo = item.itemUnitDuo
    line.view.unit = item.itemUnitDuo ?? null
  }

  function changeTypeId(typeId: ProductType) {
    item.typeId = typeId
    if (typeId !== ProductType.Service || item.itemUnitDuo) return
    item.itemUnitDuo = item.itemDefaultUnitDuo || hour
    changeItemUnitForOneItem()
  }

  async function chooseCategory() {
    const { showSelector } = await underWait(() => import('../templates/showSelector'))
    const chosen = await showSelector(res('QV.CATEGORY'))
    if (chosen === undefined) return
    Object.assign(item, { productId: chosen?.productId ?? null, attributeGroupId: chosen?.attributeGroupId ?? null })
    await loadCategory()
  }

  const chooseIndustries = () => chooseTrades(item, (services) => {
    const wasChanged = isChanged()
    item.services = services
    if (!wasChanged) forgetChanges()
  })

  const isReadOnly = () => !isSignedIn() || !isEditable(getUserProfile().items)

  return reactive({
    view, item, line: line.view, sums: line.sums, isReadOnly, changeItemUnitForOneItem, changeTypeId, remove, chooseIndustries,
    chooseCategory: () => chooseCategory().catch(showError),
    save: () => validateLogin(save),
    canSave: () => !!item.label?.trim() && !isReadOnly(),
    canDelete: () => !!item.owned && !attributeGroupId,
    hasDescription: () => !!getUserProfile().allowItemDescription,
    hasUnits: () => !!getUserProfile().allowItemUnits,
    units: unitOptions('U.PU'),
    defaultUnits: computed(() => unitOptions('U.PU', categoryOf(item.itemUnitDuo))),
    lineUnits: computed(() => unitOptions('U.EACH', categoryOf(line.view.unit) ?? categoryOf(item.itemUnitDuo) ?? undefined)),
    accessRights: computed(() => {
      const { accessRights, getAccessRightsNonPublic } = itemConstants
      const rights = isAdministrator() || accessBefore === ItemAccess.Public ? accessRights : getAccessRightsNonPublic()
      return rights.map(({ id, name }) => ({ id, name: res(name) }))
    }),
    /** Returns the menu to create documents that contain this item. */
    newMenu: () => (projectId || !id ? [] : documents.filter(([, event]) => hasListener(event)).map(([label, event]) => ({
      label: res(label),
      callback: () => broadcast(event, {
        project: { items: [{ custom: ShoppingItemOp.Add, customProductMappingId: item.customItemId, customQuantity: 1 }] },
      }),
    }))),
  })
}
