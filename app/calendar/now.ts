import { onScopeDispose, shallowRef } from 'vue'
import { on } from '../core/events'

/** Returns the current time, updated every minute: for running timers, the line at the current time, and "today" after midnight. */
export function useNow(every = 60_000) {
  const now = shallowRef(new Date())
  const renew = () => { now.value = new Date() }
  const timer = setInterval(renew, every)
  // Phones run no intervals while they sleep.
  on('seen-again', renew)
  onScopeDispose(() => clearInterval(timer))
  return now
}
