import { reactive } from 'vue'

const page: (() => void)[] = []
const user: (() => void)[] = []

function renewable<T extends object>(make: () => T, renewals: (() => void)[]): T {
  const state = reactive(make()) as Record<string, unknown>
  renewals.push(() => {
    for (const key of Object.keys(state)) delete state[key]
    Object.assign(state, make())
  })
  return state as T
}

/** State that outlives a screen: one reactive record for the life of the page. */
export const pageState = <T extends object>(make: () => T) => renewable(make, page)

/** The same for what belongs to the user: made anew when the user changes. */
export const userState = <T extends object>(make: () => T) => renewable(make, user)

export function freshUser() {
  for (const renew of user) renew()
}

/** What a reload of the page does to its memory; tests start from it. */
export function freshPage() {
  for (const renew of page) renew()
  freshUser()
}
