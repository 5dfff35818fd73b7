import { router } from './router'

/** Returns the parameters in path and query of the current address: addressParams().clientId. Those at its opening are in screen.route. */
export function addressParams(): Record<string, string | undefined> {
  const { params, query } = router.currentRoute.value
  const { lang, ...named } = { ...query, ...params }
  return Object.fromEntries(Object.entries(named).map(([name, value]) => [name, [value].flat()[0] || undefined]))
}
