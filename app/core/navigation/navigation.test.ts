/*
 * Checks navigation against the real router with a mocked home screen: how path, query and
 * language prefix become an address, when a screen starts anew, and what happens while a screen
 * loads or fails to. The navigation functions only note a change, and a microtask sends it to the
 * router, so a check that follows at once would still see the old address. Router, screen and
 * language are shared by the tests, and routes added in one stay for the next.
 */
import { computed } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { on } from '../events'
import { endPopup, popup } from '../dialogs/messages'
import { activePage, baseUrl, changeQuery, navigateBack, navigateTo, navigateToFrom, updateUrl, urlSimplified } from './navigation'
import { hasScreen, router, screen } from './router'
import { language } from '../texts/texts'
import { isWaiting } from '../dialogs/waits'

// Replaces the real screens, which are slow to load.
vi.mock('./routes', () => ({ rows: [{ path: '/home', to: '/' }, { path: '/', screen: 'home/HomeScreen' }] }))
vi.mock('../../home/HomeScreen.vue', () => ({ default: {} }))

for (const path of ['/transactions', '/expense/:id', '/estimate/:id?', '/estimates']) {
  router.addRoute({ path: `/:lang(en|fr)?${path}`, component: {} })
}
const address = () => router.currentRoute.value.fullPath
const settled = () => new Promise((resolve) => setTimeout(resolve, 5))

async function at(path: string) {
  await router.push(path)
}

// navigateTo keeps a prefix only if it is the current language, so 'fr' left over from one test
// would change the results of others.
beforeEach(() => { language.value = 'en' })

test('navigateBack returns to the screen from which the current one was opened', async () => {
  await at('/transactions?tab=2')
  navigateToFrom('/expense/7')
  await settled()
  expect(address()).toBe('/expense/7?returnUrl=/transactions?tab=2')
  navigateBack()
  await settled()
  expect(address()).toBe('/transactions?tab=2')
  // navigateBack has removed returnUrl, so this call falls back to 'home', whose route leads to
  // '/'. The query tab=2 is kept because 'home' brings none of its own.
  navigateBack()
  await vi.waitFor(() => expect(address()).toBe('/?tab=2'))
})

test('a new screen starts at its top; a change of the query keeps the scroll position', async () => {
  const page = { scrollTop: 900 }
  // The scroll position is reset only where a document exists, so this stub gives the code one to
  // write to.
  vi.stubGlobal('document', { documentElement: page })
  await at('/estimates')
  changeQuery('tab', 'all', false)
  await settled()
  expect(page.scrollTop).toBe(900)
  navigateTo('/transactions')
  await settled()
  expect(page.scrollTop).toBe(0)
  vi.unstubAllGlobals()
})

test('a query in the path replaces the current query; without one, the current query is kept', async () => {
  await at('/estimates?landing=roof')
  navigateTo('estimate/1')
  await settled()
  expect(address()).toBe('/estimate/1?landing=roof')
  navigateTo('/estimates?search=kitchen%20sink&tab=all')
  await settled()
  expect(router.currentRoute.value.query).toEqual({ search: 'kitchen sink', tab: 'all' })
})

test('a language prefix is kept only if it is the current language; opening the same page again does nothing', async () => {
  const closed = vi.fn()
  const off = on('close-all', closed)
  await at('/estimates')
  navigateTo('/fr/estimates')
  await settled()
  // The prefix is dropped while English is shown. What remains is the current path, so navigateTo
  // returns before it broadcasts 'close-all'.
  expect([address(), closed.mock.calls.length]).toEqual(['/estimates', 0])
  language.value = 'fr'
  navigateTo('/fr/estimate/3')
  await settled()
  expect([address(), urlSimplified(), baseUrl()]).toEqual(['/fr/estimate/3', '/estimate/3', 'estimate'])
  navigateTo('fr/estimates')
  await settled()
  expect(address()).toBe('/fr/estimates')
  off()
})

test.each<[string, () => unknown]>([
  ['/the page that is shown', () => router.push('/estimates')],
  ['/a change under the running screen', () => changeQuery('tab', 'notes', false)],
])('the wait for a loading screen ends when it is replaced by %s', async (path, overtake) => {
  // Gets its real function when the router asks for the component, so the test decides when
  // loading ends.
  let send = (_: object) => {}
  router.addRoute({ path, component: () => new Promise((loaded) => { send = loaded }) })
  await at('/estimates')
  router.push(path)
  await settled()
  expect(isWaiting()).toBe(true)
  await overtake()
  await settled()
  // The screen arrives after it was overtaken. It must neither appear nor bring the wait back.
  send({})
  await settled()
  expect([router.currentRoute.value.path, isWaiting()]).toEqual(['/estimates', false])
})

test('a screen that cannot be loaded shows an error, and the user can try again', async () => {
  vi.stubGlobal('navigator', { onLine: false })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const load = vi.fn().mockRejectedValueOnce(new Error('No connection')).mockResolvedValue({})
  router.addRoute({ path: '/far', component: load })
  await at('/estimates')
  navigateTo('/far')
  await vi.waitFor(() => expect(popup.shown).toBeTruthy())
  expect([address(), isWaiting()]).toEqual(['/estimates', false])
  // The first button repeats the navigation, and the second call of load succeeds.
  endPopup(popup.shown!.buttons[0].act)
  await settled()
  expect(address()).toBe('/far')
})

test('changing query and path at the same time is one navigation', async () => {
  await at('/estimates')
  const steps = vi.fn()
  const off = router.afterEach(steps)
  // This change is still pending when navigateTo reads the address, so the new path takes over its
  // query. The number 9 becomes text.
  changeQuery('parentprojectid', 9)
  navigateTo('/estimate/4')
  await settled()
  expect([address(), steps.mock.calls.length]).toEqual(['/estimate/4?parentprojectid=9', 1])
  off()
})

test('the address can change while the screen stays', async () => {
  await at('/estimate/new')
  const { key } = screen
  updateUrl('/estimate/12')
  await settled()
  changeQuery('tab', 'notes', false)
  await settled()
  // Both changes hold the running screen, so its key stays the same although path and query
  // differ.
  expect([address(), screen.key]).toEqual(['/estimate/12?tab=notes', key])
  changeQuery('tab', 'photos')
  await settled()
  expect(screen.key).toBe(key + 1)
})

// Only whole segments count: /estimates isn't below /estimate. The path / stands for the home page
// alone, with or without a query, not for everything below it.
test.each([
  ['/estimate/4?x=1', ['/estimates', '/estimate'], true],
  ['/estimates', ['/estimate'], false],
  ['/?lang=fr', ['/'], true],
  ['/estimates', ['/'], false],
])('%s belongs to %j: %s', async (path, paths, expected) => {
  await at(path)
  expect(activePage(paths)).toBe(expected)
})

test.each(['/estimates', '/'])('activePage is updated at the end of a navigation from %s', async (start) => {
  await at(start)
  const isHome = computed(() => activePage(['/']))
  navigateTo('/home')
  // The pending address /home already counts here. From / the route ends where it began, so only
  // the clearing of the pending address makes the computed value update.
  expect(isHome.value).toBe(false)
  await settled()
  expect(isHome.value).toBe(true)
})

test('hasScreen returns true only for addresses with a screen', () => {
  // A missing slash at the start does no harm, but upper and lower case must match.
  expect(['/', 'fr/', '/nothing-here', '/Estimates'].map(hasScreen)).toEqual([true, true, false, false])
})
