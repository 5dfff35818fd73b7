import { http } from '../../core/http/http'
import { nativeBridge } from '../../core/device/nativeBridge'

export const businessAccountService = {
  /** Answers where the user describes the new account; from there they come back to the return address. */
  createStripeAccount: (returnUrl: string) => http.post<{ redirectURL?: string | null }>('businessaccount', {},
    { accountType: 'stripe', returnUrl, platform: nativeBridge.getPlatform() }),
}
