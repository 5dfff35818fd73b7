import { onScopeDispose, shallowRef } from 'vue'

/** Returns the current time, updated every minute: for running timers, the line at the current time, and "today" after midnight. */
export function useNow(every = 60_000) {
  const now = shallowRef(new Date())
  const timer = setInterval(() => { now.value = new Date() }, every)
  onScopeDispose(() => clearInterval(timer))
  return now
}
