import * as v from 'valibot'
import { digits, flag, id, number, record, text } from './record'

/** A business as its owner edits it: what clients see of it, and how they may pay. */
export const businessSettings = record({
  name: text(255), businessType: text(32), logoId: id,
  addressLine1: text(512), addressLine2: text(512), city: text(255), state: text(128), zipCode: text(32), country: text(64),
  latitude: number, longitude: number, tel1: text(32), tel2: text(32), email: text(255), website: text(512),
  published: flag, publishedOnDirectory: flag,
  payPalPaymentAllowed: flag, merchantEmail: text(512), merchantId: text(128), merchantPhone: text(32), merchantCurrency: text(8),
  stripePaymentAllowed: flag, stripeUserId: text(128),
})
export type BusinessSettings = v.InferOutput<typeof businessSettings>

/** What a business adds to its prices, and whether cards pay them. */
export const tax = record({
  markup: number, markupMode: number, discount: number, discountMode: number,
  details: v.nullish(v.array(record({ enable: flag, name: text(255), rate: number }))),
  creditCardEnabled: flag, creditCardMax: v.nullish(v.pipe(digits, v.minValue(0), v.maxValue(9999999.99))),
})
export type Tax = v.InferOutput<typeof tax>
