import type { LocationQuery } from 'vue-router'
import { authPersistence } from './core/device/authPersistence'
import { http } from './core/http/http'
import { nativeBridge } from './core/device/nativeBridge'
import { fetchUserId } from './core/http/userId'

const { getValue, setValue } = authPersistence

/** Tells the server where a visitor came from, but only if this has changed since the last time. */
export async function sendLanding({ landing = nativeBridge.getPlatform(), trade }: LocationQuery) {
  const changes = Object.entries({ landing, trade }).filter(([name, value]) => value && getValue(name) !== value)
  if (!changes.length) return
  try {
    await fetchUserId()
    for (const [name, value] of changes) setValue(name, value)
    await http.post('landing', {}, { landing: getValue('landing'), trade: getValue('trade'), url: location.href })
  } catch { /* A background request: failures are ignored. */ }
}
