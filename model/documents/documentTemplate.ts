import * as v from 'valibot'
import { flag, record, text } from '../record'

/** The print style of a document. */
export const documentTemplateRecord = record({
  code: text(64),
  /** Made from code and colours, never taken from a request. */
  stylesheet: text(65_536),
  color: text(32), backgroundColor: text(32), lightBackgroundColor: text(32),
  /** Hides quantities or prices in the lines. */
  hideItemQuantities: flag, hideItemPrices: flag,
  /** Whether the style shows quantities and prices at all, so that they can be hidden. */
  hideItemQuantitiesAllowed: flag, hideItemPricesAllowed: flag,
})
export type DocumentTemplate = v.InferOutput<typeof documentTemplateRecord>

/** Returns whether the template has further options: quantities or prices can be hidden. */
export const allowMoreOptions = (template: DocumentTemplate | null | undefined) =>
  !!(template?.hideItemQuantitiesAllowed || template?.hideItemPricesAllowed)
