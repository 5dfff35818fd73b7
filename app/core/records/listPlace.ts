import { getCurrentInstance, markRaw, onMounted } from 'vue'
import { beforeLeave, screen } from '../navigation/router'
import { userState } from '../pageState'

/** What each list showed when its screen was left, by the name of the list. */
const left = userState(() => ({ places: markRaw(new Map<string, { shown: unknown, scrollY: number }>()) }))

/** Remembers what a list shows when its screen is left. */
export function keepPlace(name: string, shown: () => unknown) {
  beforeLeave(() => {
    left.places.set(name, { shown: shown(), scrollY: globalThis.scrollY ?? 0 })
    return true
  })
}

/** If the user comes back to a list from one of its entries, returns what keepPlace() remembered, and scrolls to the same row. */
export function findPlace(name: string) {
  const place = screen.cameBack ? left.places.get(name) : undefined
  // Scrolls in the next frame: before that, navigation scrolls every new screen to its top.
  if (place && getCurrentInstance()) onMounted(() => requestAnimationFrame(() => scrollTo(0, place.scrollY)))
  return place?.shown
}
