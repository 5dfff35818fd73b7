import { computed, nextTick, onScopeDispose, reactive, watch } from 'vue'
import { preferredStoresController } from '../controls/maps/preferredStoresController'
import { storeMapController } from '../controls/maps/storeMapController'
import { addressParams } from '../core/navigation/addressParams'
import { updateTitle } from '../core/navigation/head'
import { backHome, baseUrl, changeQuery, updateUrl } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { remembered } from '../core/records/remembered'
import { settings } from '../core/settings'
import { res, type TextKey } from '../core/texts/texts'

export type FindTab = 'map' | 'near-me' | 'favorites'
const [map, directory] = [{ 'map': 'MAP.MAP' }, { 'near-me': 'FIND.DIRECTORY' }] as const
/** Without map pictures, the map shows no streets, so the directory comes first. */
export const findTabs: Record<FindTab, TextKey> = { ...settings.mapTiles ? { ...map, ...directory } : { ...directory, ...map }, 'favorites': 'MAP.FAVORITES' }
const [firstTab] = Object.keys(findTabs) as FindTab[]
const isTab = (name: string): name is FindTab => Object.hasOwn(findTabs, name)

/** Controller of the screen with stores and businesses nearby: map, directory and favorites. */
export function findController() {
  useScreen({ title: 'MENU.FIND', back: backHome })
  changeQuery('returnUrl', null, false)

  const last = remembered<FindTab>('FindTab', firstTab, Object.keys(findTabs) as FindTab[])
  const tab = computed({
    get() {
      const { tab } = addressParams()
      return !tab ? last.value : isTab(tab) ? tab : firstTab
    },
    set(chosen) {
      last.value = chosen
      updateUrl(`/find/${chosen}`)
    },
  })
  const nameTab = () => {
    const title = res(tab.value === 'near-me' ? 'MENU.FIND' : findTabs[tab.value])
    updateTitle(title, title)
  }
  watch(tab, nameTab)
  // Runs after the screen has set its own title.
  nextTick(nameTab)

  /** The trades chosen in the directory. They are stored in the address, so that "Back" shows the same entries. */
  const trades = computed({
    get: () => (addressParams().industryIds ?? '').split(',').filter(Boolean).map(Number),
    set: (ids) => changeQuery('industryIds', ids.join(',') || null, false),
  })
  onScopeDispose(() => baseUrl() === 'find' || changeQuery('industryIds', null, false))

  return reactive({
    tab, trades, map: storeMapController({ search: true, allowAddFavorites: true }), stores: preferredStoresController(),
  })
}
