import * as v from 'valibot'
import { flag, record, text } from '../record'

/** The print style of a document. */
export const documentTemplateRecord = record({
  code: text(64),
  /** Made from code and colours, never taken from a request. */
  stylesheet: text(65_536),
  color: text(32), backgroundColor: text(32), lightBackgroundColor: text(32),
  /** What its lines don't tell. */
  hideItemQuantities: flag, hideItemPrices: flag,
  /** Made from the code: what the style shows can be hidden. */
  hideItemQuantitiesAllowed: flag, hideItemPricesAllowed: flag,
})
export type DocumentTemplate = v.InferOutput<typeof documentTemplateRecord>

/** Whether its lines may hide quantities or prices, so that there is something to choose. */
export const allowMoreOptions = (template: DocumentTemplate | null | undefined) =>
  !!(template?.hideItemQuantitiesAllowed || template?.hideItemPricesAllowed)
