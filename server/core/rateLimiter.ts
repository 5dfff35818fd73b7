import { HttpError } from './httpError'

/** Limit per minute and network address for requests by which nobody can guess secrets: a whole office may share one address. */
export const perAddressLimit = 300

/** Limits how often something can be tried per minute, or in a number of `minutes`. Slows down guessing, for example of passwords. */
export function rateLimiter(minutes = 1) {
  let start = 0
  let tries = new Map<string, number>()

  /** Counts a try and returns false above the limit. Use count() to refuse the request instead. */
  function allows(who: string, max: number) {
    const now = Date.now()
    if (Math.abs(now - start) >= minutes * 60_000) [start, tries] = [now, new Map()]
    const number = (tries.get(who) ?? 0) + 1
    if (number > max) return false
    tries.set(who, number)
    return true
  }

  return {
    allows,
    count(who: string, max: number) {
      if (!allows(who, max)) throw new HttpError(429, 'tooMany')
    },
    forget(who: string) {
      tries.set(who, (tries.get(who) ?? 1) - 1)
    },
  }
}
export type RateLimiter = ReturnType<typeof rateLimiter>
