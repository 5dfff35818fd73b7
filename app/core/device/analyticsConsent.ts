import { analyticsService } from './analytics'
import { showError } from '../dialogs/errors'
import { userService } from '../user/userService'

/** Saves whether usage data can be sent, on this device and in the user's account. */
export async function setAnalyticsEnabled(wished: boolean) {
  analyticsService.setAnalyticsEnabled(wished)
  const analyticsEnabled = analyticsService.getAnalyticsEnabled()
  analyticsService.sendEvent('analytics', `enabled=${analyticsEnabled}`)
  try {
    await userService.setUserSettings({ analyticsEnabled })
  } catch (failure) {
    showError(failure)
  }
}
