import * as v from 'valibot'
import { flag, optionalNumber, record, text } from '../record'

/** A contract text of the business, in Markdown. Documents hold their own copy. */
export const contractRecord = record({
  id: optionalNumber, name: text(128), contract: text(65_536),
  /** New estimates and invoices start with this contract. */
  def: flag,
})
export type Contract = v.InferOutput<typeof contractRecord>
