import { analyticsService } from './core/device/analytics'
import { hideRings, keepFocus } from './core/navigation/keptFocus'

// Runs once the first screen stands, which doesn't wait for it.
keepFocus()
hideRings()

let isTinyScreen = false
window.addEventListener('resize', () => {
  if (isTinyScreen || window.innerHeight >= 320) return
  isTinyScreen = true
  analyticsService.sendFirstEvent('fullpage-mode-on')
})

if (window.CSS?.supports('-moz-appearance', 'none')) {
  window.addEventListener('vite:preloadError', () => window.addEventListener('online', bringScripts, { once: true }), { once: true })
}

/** Firefox never asks again for a script that did not come: a new page brings it, as soon as that drops nothing. */
function bringScripts() {
  if (dispatchEvent(new Event('beforeunload', { cancelable: true }))) location.reload()
  else setTimeout(bringScripts, 5000)
}
