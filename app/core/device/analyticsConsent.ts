import { analyticsService } from './analytics'
import { showError } from '../dialogs/errors'
import { userService } from '../user/userService'

/** The user's answer to whether usage data may be sent, also kept in the account. */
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
