import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * For requests that can overtake each other: tells whether a response belongs to the newest request, and the screen is still shown.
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
  // NaN equals no number, so later requests of a closed screen are ignored, too.
  if (getCurrentScope()) onScopeDispose(() => { newest = NaN })
  return ask
}
