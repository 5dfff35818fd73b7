import { onScopeDispose, shallowRef } from 'vue'

/** The time, which moves on with the minute: running figures, the line of now, and "today" after midnight. */
export function useNow(every = 60_000) {
  const now = shallowRef(new Date())
  const timer = setInterval(() => { now.value = new Date() }, every)
  onScopeDispose(() => clearInterval(timer))
  return now
}
