import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * For questions that overtake each other: only the answer to the newest one counts, and none once the screen that asked has gone.
 *   const ask = newestOnly()
 *   const isNewest = ask()
 *   const answer = await service.get(id)
 *   if (isNewest()) record.value = answer
 */
export function newestOnly() {
  let newest = 0
  const ask = () => {
    const mine = ++newest
    return () => mine === newest
  }
  if (getCurrentScope()) onScopeDispose(ask)
  return ask
}
