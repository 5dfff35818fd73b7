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

/** Creates reactive state that is kept when the screen changes, until the page is reloaded. */
export const pageState = <T extends object>(make: () => T) => renewable(make, page)

/** Like pageState, for data of the user: reset when the user changes. */
export const userState = <T extends object>(make: () => T) => renewable(make, user)

export function freshUser() {
  for (const renew of user) renew()
}

/** Resets all state, like a reload of the page. */
export function freshPage() {
  for (const renew of page) renew()
  freshUser()
}
