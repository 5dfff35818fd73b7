import { reactive, ref, shallowRef } from 'vue'
import { authPersistence } from '../../core/device/authPersistence'
import { showError } from '../../core/dialogs/errors'
import { confirmDelete, deleteQuestion } from '../../core/dialogs/messages'
import { broadcast, on } from '../../core/events'
import { getMessageFromRes } from '../../core/http/serverErrorText'
import { debounceRunner } from '../../core/records/debounceRunner'
import { isSignedIn, validateLogin } from '../../core/user/signedIn'
import { res } from '../../core/texts/texts'
import { userService } from '../../core/user/userService'
import { underWait } from '../../core/dialogs/waits'
import { preferredStoresService, type PreferredStore } from './preferredStoresService'

declare module '../../core/events' {
  interface Events { 'refresh-preferred-stores': void }
}

/** The stores, chains and businesses that the user prefers, and whether others are searched for prices too. */
export function preferredStoresController() {
  const preferredStores = shallowRef<PreferredStore[]>([])
  const filter = ref<'allowAll' | 'selectedOnly'>('allowAll')
  const settingsLoaded = ref(false)
  /** The error message if loading has failed. */
  const failure = ref('')

  async function load() {
    const user = authPersistence.getUserId()
    const isStale = () => user !== authPersistence.getUserId()
    try {
      const [settings, stores] = isSignedIn()
        ? await Promise.all([userService.getUserSettings(), preferredStoresService.getUserPreferredStores()])
        : [undefined, []]
      if (isStale()) return
      filter.value = Number(settings?.productFilter) === 1 ? 'selectedOnly' : 'allowAll'
      preferredStores.value = stores
      settingsLoaded.value = true
      failure.value = ''
    } catch (reason) {
      if (!isStale()) failure.value = getMessageFromRes(reason)
    }
  }

  const setFilter = (chosen: typeof filter.value) => validateLogin(async () => {
    const former = filter.value
    filter.value = chosen
    try {
      await userService.setUserSettings({ productFilter: chosen === 'selectedOnly' ? 1 : 0 })
      const storeId = userService.getPreferredStoreId()
      if (storeId) broadcast('preferred-store-changed', storeId)
    } catch (failure) {
      filter.value = former
      showError(failure)
    }
  })

  /** Adds a chain or business of the directory to the preferred stores. */
  const appendBanner = ({ id, ...banner }: PreferredStore, added?: () => void) => validateLogin(() => change(async () => {
    const { items } = await preferredStoresService.addUserPreferredStore({ ...banner, bannerId: banner.bannerId ?? id })
    broadcast('toast', { msg: res('MAP.ADDED') })
    added?.()
    return items
  }))

  async function removePreferredStore({ id, banner, name }: PreferredStore) {
    if (!await confirmDelete({ caption: res('SETTINGS.FAVORITE'), confirmMsg: deleteQuestion(banner || name) })) return
    await underWait(() => preferredStoresService.removeUserPreferredStore(id)).then(load, showError)
  }

  /** Each move waits for the one before, so that two quick clicks on an arrow move a store by two places. */
  let lastMove = Promise.resolve()
  const moveBanner = (store: PreferredStore, offset: number) => (lastMove = lastMove.then(() => change(async () =>
    (await preferredStoresService.moveUserPreferredStores(preferredStores.value, store, offset)).items)))

  async function change(send: () => Promise<PreferredStore[]>) {
    try {
      preferredStores.value = await underWait(send)
    } catch (failure) {
      showError(failure)
    }
  }

  // These events often come together, but cause only one reload.
  const events = debounceRunner(250)
  for (const event of ['login-changed', 'refresh-preferred-stores', 'preferred-store-changed', 'refresh', 'back-online'] as const) {
    on(event, () => events.run(load))
  }
  load()

  return reactive({
    preferredStores, filter, settingsLoaded, failure, load, appendBanner, removePreferredStore, moveBanner,
    filterAllowAll: () => setFilter('allowAll'),
    filterSelectedOnly: () => setFilter('selectedOnly'),
  })
}
