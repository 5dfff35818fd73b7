import { HttpError } from './httpError'

/** Limit per minute and network address for requests by which nobody can guess secrets: a whole office may share one address. */
export const perAddressLimit = 300

/** Limits how often something can be tried per minute, or in a number of `minutes`. Slows down guessing, for example of passwords. */
export function rateLimiter(minutes = 1) {
  let span = 0
  let tries = new Map<string, number>()

  /** Counts a try and returns false above the limit. Use count() to refuse the request instead. */
  function allows(who: string, max: number) {
    const now = Math.floor(Date.now() / minutes / 60_000)
    if (now !== span) tries = new Map()
    span = now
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
