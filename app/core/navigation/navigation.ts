import { nextTick, shallowRef } from 'vue'
import type { LocationQuery, LocationQueryRaw } from 'vue-router'
import { broadcast } from '../events'
import { keepingScreen, router, screen } from './router'
import { language } from '../texts/texts'

type Query = LocationQuery | LocationQueryRaw
interface Address { path: string, query: Query }

/** Changes of one turn become one change of address: a query set just before a path goes with it. */
const next = shallowRef<Address & { hold: boolean }>()

function address(): Address {
  const { path, query } = router.currentRoute.value
  return next.value ?? { path, query }
}
const fullAddress = () => router.resolve(address() as never).fullPath

function go(path: string, query: Query, hold = false) {
  const first = !next.value
  next.value = { path: path || '/', query, hold: hold && (next.value?.hold ?? true) }
  if (first) queueMicrotask(send)
}

async function send() {
  const { hold, ...to } = next.value!
  next.value = undefined
  const { fullPath } = router.resolve(to as never)
  const { key } = screen
  if (hold) keepingScreen.add(fullPath)
  // A change that keeps the running screen replaces its history entry, so that one step back leaves the screen.
  await router[hold ? 'replace' : 'push'](to as never).catch(() => {}) // The router reports the failure itself.
  keepingScreen.delete(fullPath)
  // A new screen is read from its top; on the way back the browser finds the place itself.
  if (screen.key !== key && globalThis.document) document.documentElement.scrollTop = 0
}

const prefix = /^\/?(fr|en)(?=[/?]|$)/
const withoutPrefix = (path: string) => path.replace(prefix, '')

/** A path as the address shows it: with a language prefix only when that is the current language. */
function normalise(path: string) {
  const target = prefix.exec(path)?.[1] === language.value ? path : withoutPrefix(path)
  return target && !target.startsWith('/') ? `/${target}` : target
}

/** Goes to a path. A query given here or in the path replaces the address's; without one the address keeps its own. */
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

/** Goes to a path whose screen can lead back here. */
export function navigateToFrom(path: string, query?: Query) {
  changeQuery('returnUrl', null, false)
  navigateTo(path, { ...query, returnUrl: fullAddress() })
}

/** Back to where the user came from, else to the fallback, else home. */
export function navigateBack(fallback?: string) {
  const { returnUrl } = address().query
  changeQuery('returnUrl', null, false)
  navigateTo(String(returnUrl || fallback || 'home'))
}

/** One step back in the history. */
export const back = () => router.back()
export const backHome = () => navigateTo('/')

/** Home from a record that is unknown from now on; done when its screen has gone, before anything is read anew. False: the user stays. */
export async function leaveRecord() {
  const { matched, path, params } = router.currentRoute.value
  // The first screen may still be on its way; a record whose own request was answered sooner stands as "not found".
  const isRecord = !matched.length || path === '/404' || Object.entries(params).some(([name, value]) => /id$/i.test(name) && value)
  if (!isRecord) return true
  const isKept = await router.push('/')
  await nextTick()
  return !isKept
}

/** Changes the path and keeps the running screen. */
export function updateUrl(path: string) {
  const target = normalise(path)
  if (target === address().path) return
  go(target, address().query, true)
  broadcast('close-all')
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

/** Loads the whole page anew, at the address of this turn's end. */
export const reload = () => setTimeout(() => location.reload())

export const show404 = (query?: Query) => navigateTo('/404', { ...query, url: fullAddress() })

/** For a record that its reader may not have. Whoever has left its business is told so, and taken home. */
export function showMissing({ status, data }: { status?: number, data?: { banned?: boolean, businessLeft?: boolean } }) {
  if (data?.businessLeft) return
  show404({ ...data?.banned && { banned: 'true' }, ...status === 403 && { forbidden: 'true' }, ...status === 404 && { deleted: 'true' } })
}

/** An address, path and query, without trailing slash and language prefix. */
export const simplifyUrl = (fullPath: string) => withoutPrefix(fullPath.replace(/(.)\/$/, '$1'))

/** The current address in that form. */
export const urlSimplified = () => simplifyUrl(fullAddress())

/** The first segment of the current address. */
export function baseUrl() {
  const [first, second] = withoutPrefix(fullAddress()).split(/[/?#]+/)
  return first || second || ''
}

/** Whether the current address belongs to one of the paths: itself, or something below it. */
export function activePage(paths?: string[]) {
  const current = urlSimplified()
  return !!paths?.some((path) => (path === '/' || !path
    ? /^\/?(\?|$)/.test(current)
    : current === path || current.startsWith(`${path}/`) || current.startsWith(`${path}?`)))
}
