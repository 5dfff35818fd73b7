import { markRaw } from 'vue'
import { on } from '../events'
import { http } from './http'
import { userState } from '../pageState'

/** `data` may still be on its way. */
interface Entry { url: string, data: unknown }

const cache = userState(() => ({ entries: markRaw(new Map<string, Entry>()) }))

const keyOf = (url: string, query?: object) => url + (query ? JSON.stringify(query) : '')

/** Nothing is held for longer than half a minute. */
function hold(entries: Map<string, Entry>, key: string, entry: Entry) {
  if (!entries.size) setTimeout(() => entries.clear(), 30_000)
  entries.set(key, entry)
}

/**
 * The verbs of `http` for the few records that a screen reads several times, at once or in a row: they are asked for once.
 * All readers get the same object, so copy it before you edit it.
 */
export const httpCacheService = {
  async get<T>(url: string, query?: object) {
    // Taken before the request: an answer for a user who has signed out stays in the old map, which is not read any more.
    const { entries } = cache
    const key = keyOf(url, query)
    const held = entries.get(key)
    if (held) return held.data as T
    const data = http.get<T>(url, query)
    hold(entries, key, { url, data })
    data.catch(() => { if (entries.get(key)?.data === data) entries.delete(key) })
    return data
  },

  async post<T extends { id?: unknown } | undefined>(url: string, body?: T, query?: object) {
    const { entries } = cache
    try {
      const data = await http.post<T>(url, body, query)
      hold(entries, keyOf(url, query), { url: `${url}/${(data ?? body)?.id}`, data: data ?? body })
      return data
    } catch (failure) {
      httpCacheService.clear(url)
      throw failure
    }
  },

  async put<T>(url: string, body?: T, query?: object) {
    const { entries } = cache
    const data = await http.put<T>(url, body, query).finally(() => httpCacheService.clear(url))
    hold(entries, keyOf(url, query), { url, data: data ?? body })
    return data
  },

  delete<T>(url: string, body?: unknown, query?: object) {
    httpCacheService.clear(url)
    return http.delete<T>(url, body, query)
  },

  /** Forgets what begins with a path: project/12 with all its queries, and project/120 too. */
  clear(url: string) {
    const path = url.split('?')[0]
    for (const [key, entry] of cache.entries) {
      if (entry.url.startsWith(path)) cache.entries.delete(key)
    }
  },

  clearAll: () => { httpCacheService.clear('') },
}

on('refresh', httpCacheService.clearAll)
// Timers stand still while a phone sleeps.
on('seen-again', httpCacheService.clearAll)
