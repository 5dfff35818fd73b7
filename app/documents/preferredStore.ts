import { userService } from '../core/user/userService'

/** Id of the store whose prices are used; -1 for none. */
export const preferredStoreId = () => userService.getPreferredStoreId() || -1

/** If the user has no store yet, takes the one that the server's response names. Returns the answer unchanged. */
export function rememberStore<T extends { preferredStoreId?: number | null } | undefined>(answer: T): T {
  const store = answer?.preferredStoreId
  if (store && store !== -1 && preferredStoreId() === -1) userService.setPreferredStoreId(store)
  return answer
}
