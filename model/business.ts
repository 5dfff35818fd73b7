import * as v from 'valibot'
import { flag, id, optionalNumber, record, text } from './record'

/** A business as its owner edits it: what clients see of it, and how they may pay. */
export const businessSettings = record({
  name: text(512), businessType: text(32), logoId: id, companyId: text(128),
  addressLine1: text(512), addressLine2: text(512), city: text(255), state: text(128), zipCode: text(32), country: text(64),
  latitude: optionalNumber, longitude: optionalNumber, tel1: text(32), tel2: text(32), email: text(512), website: text(8000),
  about: text(65_536), bio: text(65_536),
  published: flag, publishedOnDirectory: flag,
  payPalPaymentAllowed: flag, merchantEmail: text(512), merchantId: text(128), merchantPhone: text(32), merchantCurrency: text(8),
  stripePaymentAllowed: flag, stripeUserId: text(128),
  /** Bank transactions are fetched every day. */
  autoSyncBankingTransactions: flag,
})
export type BusinessSettings = v.InferOutput<typeof businessSettings>

/** A business as its clients see it. */
export interface Showroom extends Pick<BusinessSettings,
  'name' | 'logoId' | 'tel1' | 'email' | 'addressLine1' | 'addressLine2' | 'city' | 'state' | 'zipCode' | 'country' | 'latitude' |
  'longitude' | 'website' | 'about' | 'bio'
> {
  /** None as long as the business isn't described. */
  id?: number | null
  /** Its number in the public directory, by which it becomes a favourite. */
  bannerId?: number | null
  canEdit?: boolean | null
  /** Its trades. */
  services?: { id: number, name: string }[]
  licenses?: { name?: string | null, number?: string | null }[]
  insurances?: { name?: string | null, number?: string | null }[]
}
