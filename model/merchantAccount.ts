import type { BusinessSettings } from './business'

/** Settings for online payments to a business, with the server's limit and its texts about rates and fees. */
export interface MerchantAccount extends Pick<BusinessSettings,
  'payPalPaymentAllowed' | 'merchantEmail' | 'merchantId' | 'merchantPhone' | 'merchantCurrency' | 'stripePaymentAllowed' | 'stripeUserId'> {
  id?: number | null
  /** Largest amount that the card account accepts in one payment. */
  creditCardMax?: number | null
  paypalRateMsg?: string | null
  stripeRateMsg?: string | null
  stripeFeesMsg?: string | null
}
