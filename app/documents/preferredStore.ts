import { userService } from '../core/user/userService'

/** Returns the id of the store whose prices are used; -1 for none. */
export const preferredStoreId = () => userService.getPreferredStoreId() || -1

/** Remembers the store that the server's response names, if the user has none yet. Returns the response unchanged. */
export function rememberStore<T extends { preferredStoreId?: number | null } | undefined>(answer: T): T {
  const store = answer?.preferredStoreId
  if (store && store !== -1 && preferredStoreId() === -1) userService.setPreferredStoreId(store)
  return answer
}
