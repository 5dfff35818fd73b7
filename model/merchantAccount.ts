import type { BusinessSettings } from './business'

/** How the clients of a business can pay it online: what its owner decides, and what the server says about it. */
export interface MerchantAccount extends Pick<BusinessSettings,
  'payPalPaymentAllowed' | 'merchantEmail' | 'merchantId' | 'merchantPhone' | 'merchantCurrency' | 'stripePaymentAllowed' | 'stripeUserId'> {
  id?: number | null
  /** The most that the card account takes at once. */
  creditCardMax?: number | null
  paypalRateMsg?: string | null
  stripeRateMsg?: string | null
  stripeFeesMsg?: string | null
}
