/*
 * Checks how changes of the address reach the router: back through returnUrl, with a kept or
 * replaced query, with a language prefix, and under a running screen. The tests share one router,
 * so those that navigate first go to their own start with at(). Changes take effect only after the
 * calling code has ended, which is why settled() comes before a check of the address.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { on } from './events'
import { activePage, baseUrl, changeQuery, navigateBack, navigateTo, navigateToFrom, updateUrl, urlSimplified } from './navigation'
import { hasScreen, router, screen } from './router'
import { language } from './texts'

for (const path of ['/transactions', '/expense/:id', '/estimate/:id?', '/estimates']) {
  router.addRoute({ path: `/:lang(en|fr)?${path}`, component: {} })
}
const address = () => router.currentRoute.value.fullPath
const settled = () => new Promise((resolve) => setTimeout(resolve, 5))

async function at(path: string) {
  await router.push(path)
}

// One test switches to French, which would change the addresses in the tests after it.
beforeEach(() => { language.value = 'en' })

test('a screen leads back to where it was opened from', async () => {
  await at('/transactions?tab=2')
  navigateToFrom('/expense/7')
  await settled()
  // returnUrl holds the whole former address. Its own question mark stays as it is, since only the
  // first one starts the query.
  expect(address()).toBe('/expense/7?returnUrl=/transactions?tab=2')
  navigateBack()
  await settled()
  expect(address()).toBe('/transactions?tab=2')
  // returnUrl is used up by now, so this step leads home and keeps tab=2.
  navigateBack()
  await vi.waitFor(() => expect(address()).toBe('/?tab=2'))
})

test('a query in the path replaces the address\'s, without one the address keeps its own', async () => {
  await at('/estimates?landing=roof')
  navigateTo('estimate/1')
  await settled()
  expect(address()).toBe('/estimate/1?landing=roof')
  navigateTo('/estimates?search=kitchen%20sink&tab=all')
  await settled()
  expect(router.currentRoute.value.query).toEqual({ search: 'kitchen sink', tab: 'all' })
})

test('a language prefix stays only when that language is shown; the same page again is no step', async () => {
  const closed = vi.fn()
  const off = on('close-all', closed)
  await at('/estimates')
  navigateTo('/fr/estimates')
  await settled()
  // Without its prefix the path equals the shown one, so nothing moves and 'close-all' isn't sent.
  expect([address(), closed.mock.calls.length]).toEqual(['/estimates', 0])
  language.value = 'fr'
  navigateTo('/fr/estimate/3')
  await settled()
  expect([address(), urlSimplified(), baseUrl()]).toEqual(['/fr/estimate/3', '/estimate/3', 'estimate'])
  off()
})

test('a query set and a path opened in one turn are one step', async () => {
  await at('/estimates')
  const steps = vi.fn()
  const off = router.afterEach(steps)
  changeQuery('parentprojectid', 9)
  navigateTo('/estimate/4')
  await settled()
  expect([address(), steps.mock.calls.length]).toEqual(['/estimate/4?parentprojectid=9', 1])
  off()
})

test('an address can change under a running screen', async () => {
  await at('/estimate/new')
  const { key } = screen
  updateUrl('/estimate/12')
  await settled()
  changeQuery('tab', 'notes', false)
  await settled()
  expect([address(), screen.key]).toEqual(['/estimate/12?tab=notes', key])
  // Without false as third argument the screen starts anew, which raises its key by one.
  changeQuery('tab', 'photos')
  await settled()
  expect(screen.key).toBe(key + 1)
})

test.each([
  ['/estimate/4?x=1', ['/estimates', '/estimate'], true],
  ['/estimates', ['/estimate'], false],
  ['/?lang=fr', ['/'], true],
  ['/estimates', ['/'], false],
])('%s belongs to %j: %s', async (path, paths, expected) => {
  await at(path)
  expect(activePage(paths)).toBe(expected)
})

test('only addresses with a screen count as such', () => {
  expect(['/', 'fr/', '/nothing-here', '/Estimates'].map(hasScreen)).toEqual([true, true, false, false])
})
