import { analyticsService } from './analytics'
import { authPersistence } from './authPersistence'
import { nativeBridge } from './nativeBridge'

const days = (count: number) => count * 86_400_000

/** Returns whether to ask for a review now: three days after the first start, then every thirty days until the user has sent one. */
export function isRightMoment(now = new Date()) {
  if (authPersistence.getRatingSent()) return false
  const shown = authPersistence.getValue('RatingShownDate') * 1000
  const due = shown ? shown + days(30) : Number(authPersistence.getFirstStartDate()) + days(3)
  return due <= Number(now)
}

/** Asks for a review in the app store if it is time for that. Does nothing in a browser. */
export function triggerAppReview() {
  if (!nativeBridge.isApp() || !isRightMoment()) return
  authPersistence.setValue('RatingShownDate', (Date.now() / 1000).toFixed(0))
  analyticsService.sendEvent('app_review')
  nativeBridge.reviewApp(() => {
    authPersistence.setRatingSent(1)
    analyticsService.sendEvent('app-review', 'sent')
  })
}
