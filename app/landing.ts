import type { LocationQuery } from 'vue-router'
import { authPersistence } from './core/authPersistence'
import { http } from './core/http'
import { nativeBridge } from './core/nativeBridge'
import { fetchUserId } from './core/userId'

/** Tells the server where a visitor came from, whenever that is new. */
export async function sendLanding({ landing = nativeBridge.getPlatform(), trade }: LocationQuery) {
  try {
    await fetchUserId()
  } catch {
    return
  }
  const sent = authPersistence.getValue('landing-sent')
  authPersistence.setValue('landing-sent', true)
  const news = Object.entries({ landing, trade }).filter(([name, value]) => value && !(sent && authPersistence.getValue(name) === value))
  for (const [name, value] of news) authPersistence.setValue(name, value)
  if (news.length) sendPageLanding()
}

export function sendPageLanding() {
  const query = { landing: authPersistence.getValue('landing'), trade: authPersistence.getValue('trade'), url: location.href }
  // Nobody waits for it, and the next change tells again.
  if (query.landing || query.trade) http.post('landing', {}, query).catch(() => {})
}
