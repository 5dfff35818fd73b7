import { reactive, ref, shallowRef } from 'vue'
import { isVisible } from '../../model/accessRights'
import type { Attachment } from '../../model/attachment'
import type { Client } from '../../model/client'
import { getGPSLocation } from '../controls/maps/gpsLocation'
import { nativeBridge } from '../core/device/nativeBridge'
import { showError } from '../core/dialogs/errors'
import { on } from '../core/events'
import { question } from '../core/questions'
import { newestOnly } from '../core/records/newestOnly'
import { getUserProfile } from '../core/user/profile'
import { userService } from '../core/user/userService'
import { uploadService, type PhotoQuery } from './uploadService'

const pageSize = 21

/** Loads the photos of the business page by page, and keeps which ones are selected. */
export function photosController(max = 0) {
  /** Undefined until the first response. */
  const photos = shallowRef<Attachment[]>()
  const hasMore = ref(false)
  const filters = shallowRef<PhotoQuery>({ sortOrder: 1 })
  /** Shows only the photos of this client. Without a client, shows all photos. */
  const client = shallowRef<Client>()
  const selected = ref<number[]>([])
  const ask = newestOnly()

  async function load(skip: number) {
    if (!isVisible(getUserProfile().photos)) {
      photos.value = []
      hasMore.value = false
      return
    }
    // The buttons for new photos take the first places of the grid.
    const take = skip ? pageSize : pageSize - (nativeBridge.isApp() ? 2 : 1)
    const isNewest = ask()
    try {
      // Visitors who haven't entered anything yet have no user id: the response is empty for them.
      const { photos: found = [] } = await uploadService.getPhotos({ ...filters.value, skip, take }) ?? {}
      if (!isNewest()) return
      photos.value = [...photos.value?.slice(0, skip) ?? [], ...found]
      hasMore.value = found.length >= take
    } catch (failure) {
      if (isNewest()) showError(failure, { retry: () => load(skip) })
    }
  }
  const reload = () => load(0)
  on('photos/refresh', reload)
  reload()

  function filter(changes: Partial<PhotoQuery>) {
    filters.value = { ...filters.value, unit: 'M', ...changes }
    reload()
  }

  async function chooseClient() {
    const choice = await question('select-client', { client: client.value, defaultTab: 'find-client', readOnly: true })
    if (!choice) return
    client.value = choice.client.id ? choice.client : undefined
    filter({ clientId: client.value?.id ?? undefined })
  }

  async function byDistance() {
    // If the device doesn't know its position, use the place that the user has chosen.
    const here = await getGPSLocation().catch(() => undefined)
    const latitude = here?.lat ?? userService.getLatitude() ?? undefined
    const longitude = here?.lng ?? userService.getLongitude() ?? undefined
    filter({ sortOrder: 2, latitude, longitude })
  }

  /** Selects photos. If there are more than `max`, those selected first are dropped. */
  const add = (...ids: number[]) => { selected.value = [...selected.value, ...ids].slice(-max) }

  function toggle(id: number) {
    if (selected.value.includes(id)) selected.value = selected.value.filter((other) => other !== id)
    else add(id)
  }

  return reactive({
    photos, hasMore, filters, client, chooseClient, selected, add, toggle, filter, byDistance,
    byDate: () => filter({ sortOrder: 1, latitude: undefined, longitude: undefined }),
    more: () => load(photos.value?.length ?? 0),
  })
}
