import { router } from './router'

/** What the address says now, path and query alike: addressParams().clientId. `screen.route` has what the screen was opened with. */
export function addressParams(): Record<string, string | undefined> {
  const { params, query } = router.currentRoute.value
  const { lang, ...named } = { ...query, ...params }
  return Object.fromEntries(Object.entries(named).map(([name, value]) => [name, [value].flat()[0] || undefined]))
}
