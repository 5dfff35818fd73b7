import { markRaw } from 'vue'
import { on } from '../events'
import { http } from './http'
import { userState } from '../pageState'

/** `data` is a promise after a read request, and the record itself after a save. */
interface Entry { url: string, data: unknown }

const cache = userState(() => ({ entries: markRaw(new Map<string, Entry>()) }))

const keyOf = (url: string, query?: object) => url + (query ? JSON.stringify(query) : '')

/** Adds an entry. All entries are deleted half a minute after the first one was added. */
function addEntry(entries: Map<string, Entry>, key: string, entry: Entry) {
  if (!entries.size) setTimeout(() => entries.clear(), 30_000)
  entries.set(key, entry)
}

/**
 * Like `http`, but with a cache, for the few records that a screen reads several times.
 * All readers get the same object, so copy it before you edit it.
 */
export const httpCacheService = {
  async get<T>(url: string, query?: object) {
    // Read before the request: if the user changes meanwhile, the response goes into the old map, which isn't used any more.
    const { entries } = cache
    const key = keyOf(url, query)
    const cached = entries.get(key)
    if (cached) return cached.data as T
    const data = http.get<T>(url, query)
    addEntry(entries, key, { url, data })
    data.catch(() => { if (entries.get(key)?.data === data) entries.delete(key) })
    return data
  },

  async post<T extends { id?: unknown } | undefined>(url: string, body?: T, query?: object) {
    const { entries } = cache
    try {
      const data = await http.post<T>(url, body, query)
      addEntry(entries, keyOf(url, query), { url: `${url}/${(data ?? body)?.id}`, data: data ?? body })
      return data
    } catch (failure) {
      httpCacheService.clear(url)
      throw failure
    }
  },

  async put<T>(url: string, body?: T, query?: object) {
    const { entries } = cache
    const data = await http.put<T>(url, body, query).finally(() => httpCacheService.clear(url))
    addEntry(entries, keyOf(url, query), { url, data: data ?? body })
    return data
  },

  delete<T>(url: string, body?: unknown, query?: object) {
    httpCacheService.clear(url)
    return http.delete<T>(url, body, query)
  },

  /** Deletes all entries whose address begins with a path: project/12 with any query, but also project/120. */
  clear(url: string) {
    const path = url.split('?')[0]
    for (const [key, entry] of cache.entries) {
      if (entry.url.startsWith(path)) cache.entries.delete(key)
    }
  },

  clearAll: () => { httpCacheService.clear('') },
}

on('refresh', httpCacheService.clearAll)
// Timers don't run while a phone sleeps, so outdated entries may still be there.
on('seen-again', httpCacheService.clearAll)
