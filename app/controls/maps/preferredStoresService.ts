import { http } from '../../core/http/http'

/** A store, a chain of stores or a business that the user prefers. Id 0 means a suggestion that is not stored. */
export interface PreferredStore {
  id: number
  bannerId?: number | null
  storeId?: number | null
  showroomId?: number | null
  banner?: string | null
  name?: string | null
  logoId?: string | number | null
}

interface Kept { items: PreferredStore[] }

export const preferredStoresService = {
  getUserPreferredStores: () => http.get<PreferredStore[]>('userpreferredstores'),
  addUserPreferredStore: (store: Omit<PreferredStore, 'id'>) => http.post<Kept>('userpreferredstores', store),

  /** Moves a store by one place in the user's order: up (-1) or down (1). */
  moveUserPreferredStores(stores: PreferredStore[], store: PreferredStore, offset: number) {
    const order = stores.filter(({ id }) => id)
    const from = order.findIndex(({ id }) => id === store.id)
    if (from >= 0) order.splice(Math.max(0, from + offset), 0, ...order.splice(from, 1))
    return http.put<Kept>('userpreferredstores', order)
  },

  removeUserPreferredStore: (id: number) => http.delete(`userpreferredstores/${id}`),
}
