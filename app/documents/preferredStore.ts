import { userService } from '../core/user/userService'

/** The store whose prices count; -1 for none. */
export const preferredStoreId = () => userService.getPreferredStoreId() || -1

/** Whoever has not chosen a store goes by that of the first document that names one. */
export function rememberStore<T extends { preferredStoreId?: number | null } | undefined>(answer: T): T {
  const store = answer?.preferredStoreId
  if (store && store !== -1 && preferredStoreId() === -1) userService.setPreferredStoreId(store)
  return answer
}
