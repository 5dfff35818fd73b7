import { Refusal } from './refusal'

/** What one address may begin in a minute where nothing is guessed: a whole office shares one. */
export const crowd = 300

/** Slows down guessing: so many tries a minute, or in as many minutes as are given, and nobody is kept out for longer than that. */
export function attempts(minutes = 1) {
  let span = 0
  let tries = new Map<string, number>()

  /** For what is left out then, so that all else goes on. */
  function allows(who: string, most: number) {
    const now = Math.floor(Date.now() / minutes / 60_000)
    if (now !== span) tries = new Map()
    span = now
    const number = (tries.get(who) ?? 0) + 1
    if (number > most) return false
    tries.set(who, number)
    return true
  }

  return {
    allows,
    count(who: string, most: number) {
      if (!allows(who, most)) throw new Refusal(429, 'tooMany')
    },
    forget(who: string) {
      tries.set(who, (tries.get(who) ?? 1) - 1)
    },
  }
}
export type Attempts = ReturnType<typeof attempts>
