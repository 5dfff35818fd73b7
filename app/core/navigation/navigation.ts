import { nextTick, shallowRef } from 'vue'
import type { LocationQuery, LocationQueryRaw } from 'vue-router'
import { broadcast } from '../events'
import { keepingScreen, router, screen } from './router'
import { language } from '../texts/texts'

type Query = LocationQuery | LocationQueryRaw
interface Address { path: string, query: Query }

/** Collects changes of path and query that are made at the same time, so that they become one navigation. */
const next = shallowRef<Address & { hold: boolean, replaces: boolean }>()

function address(): Address {
  const { path, query } = router.currentRoute.value
  return next.value ?? { path, query }
}
const fullAddress = () => router.resolve(address() as never).fullPath

/** `hold` keeps the running screen. `replaces` replaces the current entry of the browser's history. */
function go(path: string, query: Query, hold = false, replaces = hold) {
  const first = !next.value
  next.value = { path: path || '/', query, hold: hold && (next.value?.hold ?? true), replaces: replaces && (next.value?.replaces ?? true) }
  if (first) queueMicrotask(send)
}

async function send() {
  const { hold, replaces, ...to } = next.value!
  next.value = undefined
  const { fullPath } = router.resolve(to as never)
  const { key } = screen
  if (hold) keepingScreen.add(fullPath)
  // A change that keeps the running screen replaces its history entry, so that one step back leaves the screen.
  await router[replaces ? 'replace' : 'push'](to as never).catch(() => {}) // The router reports the failure itself.
  keepingScreen.delete(fullPath)
  // A new screen starts at its top. Steps back in the browser don't come through here: it restores the scroll position itself.
  if (screen.key !== key && globalThis.document) document.documentElement.scrollTop = 0
}

const prefix = /^\/?(fr|en)(?=[/?]|$)/
const withoutPrefix = (path: string) => path.replace(prefix, '')

/** Returns a path as it appears in the address. The prefix /fr or /en is kept only if it is the current language. */
function normalise(path: string) {
  const target = prefix.exec(path)?.[1] === language.value ? path : withoutPrefix(path)
  return target && !target.startsWith('/') ? `/${target}` : target
}

/** Goes to a path. A query, given as an argument or in the path, replaces the current one; otherwise the current query is kept. */
export function navigateTo(path: string, query?: Query) {
  const [bare, search] = path.split(/\?(.*)/s)
  const target = normalise(bare)
  if (query || search !== undefined) {
    go(target, { ...Object.fromEntries(new URLSearchParams(search)), ...query })
  } else {
    const { path: current, query: kept } = address()
    if (withoutPrefix(target || '/') === withoutPrefix(current)) return
    go(target, kept)
  }
  broadcast('close-all')
}

/** Goes on to the path to which the current address leads, and replaces that address: a step back would only lead here again. */
export function redirectTo(path: string) {
  go(normalise(path), address().query, false, true)
  broadcast('close-all')
}

/** Goes to a path, and stores the current address in `returnUrl`, for navigateBack. */
export function navigateToFrom(path: string, query?: Query) {
  changeQuery('returnUrl', null, false)
  navigateTo(path, { ...query, returnUrl: fullAddress() })
}

/** Goes to the address in `returnUrl`, else to the fallback, else home. */
export function navigateBack(fallback?: string) {
  const { returnUrl } = address().query
  changeQuery('returnUrl', null, false)
  navigateTo(String(returnUrl || fallback || 'home'))
}

/** Goes one step back in the history. */
export const back = () => router.back()
export const backHome = () => navigateTo('/')

/** Goes home if a record is shown, after access to it was lost. Resolves when its screen is gone, or with false if the user stays. */
export async function leaveRecord() {
  const { matched, path, params } = router.currentRoute.value
  // The first screen may still be loading. After a record's own request has failed, the page shows /404 instead of the record.
  const isRecord = !matched.length || path === '/404' || Object.entries(params).some(([name, value]) => /id$/i.test(name) && value)
  if (!isRecord) return true
  const isKept = await router.push('/')
  await nextTick()
  return !isKept
}

/** Changes the path and keeps the running screen. Open dialogs are closed, unless `keepsDialogs` is set. */
export function updateUrl(path: string, { keepsDialogs = false } = {}) {
  const target = normalise(path)
  if (target === address().path) return
  go(target, address().query, true)
  if (!keepsDialogs) broadcast('close-all')
}

/** Sets or removes one entry of the query; with `reload` false the running screen always stays. */
export function changeQuery(name: string, value: unknown, reload = true) {
  const { path, query } = address()
  const { [name]: _, ...rest } = query
  if (value === null || value === undefined) {
    if (name in query) go(path, rest, !reload)
  } else {
    go(path, { ...rest, [name]: String(value) }, !reload)
  }
}

/** Reloads the whole page, after pending changes of the address. */
export const reload = () => setTimeout(() => location.reload())

export const show404 = (query?: Query) => navigateTo('/404', { ...query, url: fullAddress() })

/** Shows "not found" for a record that can't be read. If the user has left its business, the event 'forbidden' handles this instead. */
export function showMissing({ status, data }: { status?: number, data?: { banned?: boolean, businessLeft?: boolean } }) {
  if (data?.businessLeft) return
  show404({ ...data?.banned && { banned: 'true' }, ...status === 403 && { forbidden: 'true' }, ...status === 404 && { deleted: 'true' } })
}

/** Removes trailing slash and language prefix from an address (path and query). */
export const simplifyUrl = (fullPath: string) => withoutPrefix(fullPath.replace(/(.)\/$/, '$1'))

/** Returns the current address without trailing slash and language prefix. */
export const urlSimplified = () => simplifyUrl(fullAddress())

/** Returns the first segment of the current address. */
export function baseUrl() {
  const [first, second] = withoutPrefix(fullAddress()).split(/[/?#]+/)
  return first || second || ''
}

/** Returns whether the current address belongs to one of the paths: itself, or something below it. */
export function activePage(paths?: string[]) {
  const current = urlSimplified()
  return !!paths?.some((path) => (path === '/' || !path
    ? /^\/?(\?|$)/.test(current)
    : current === path || current.startsWith(`${path}/`) || current.startsWith(`${path}?`)))
}
