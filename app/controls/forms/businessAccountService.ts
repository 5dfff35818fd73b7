import { http } from '../../core/http/http'
import { nativeBridge } from '../../core/device/nativeBridge'

export const businessAccountService = {
  /** Returns the address of the provider's form for a new account. From there, the user comes back to `returnUrl`. */
  createStripeAccount: (returnUrl: string) => http.post<{ redirectURL?: string | null }>('businessaccount', {},
    { accountType: 'stripe', returnUrl, platform: nativeBridge.getPlatform() }),
}
