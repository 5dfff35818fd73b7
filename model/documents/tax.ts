import * as v from 'valibot'
import { between, flag, list, oneOf, record, text } from '../record'

/** Whether a markup or a discount is a percentage or an amount. Without a mode it is a percentage. */
export enum MarkupMode { Percent = 0, Amount = 1 }

export const taxDetailRecord = record({ enable: flag, name: text(128), rate: between(0, 99_999.9999) })
export type TaxDetail = v.InferOutput<typeof taxDetailRecord>

/** Markup, discount, taxes and card payments of a business, of a document, or of one line. */
export const taxRecord = record({
  markup: between(0, 99_999_999.9999), markupMode: oneOf(MarkupMode),
  discount: between(0, 99_999_999.9999), discountMode: oneOf(MarkupMode),
  details: list(taxDetailRecord),
  /** The business has an account for card payments. */
  creditCardPaymentConnected: flag,
  creditCardEnabled: flag, creditCardMax: between(0, 9_999_999.99),
  /** The client pays the card's fee. */
  applyCreditCardConvenienceFee: flag,
})
export type Tax = v.InferOutput<typeof taxRecord>
