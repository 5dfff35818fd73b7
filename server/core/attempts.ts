import { Refusal } from './refusal'

/** What one address may begin in a minute where nothing is guessed: a whole office shares one. */
export const crowd = 300

/** Slows down guessing: so many tries a minute, and nobody is kept out for longer than that. */
export function attempts() {
  let minute = 0
  let tries = new Map<string, number>()

  return {
    count(who: string, most: number) {
      const now = Math.floor(Date.now() / 60_000)
      if (now !== minute) tries = new Map()
      minute = now
      const number = (tries.get(who) ?? 0) + 1
      if (number > most) throw new Refusal(429, 'tooMany')
      tries.set(who, number)
    },
    forget(who: string) {
      tries.set(who, (tries.get(who) ?? 1) - 1)
    },
  }
}
