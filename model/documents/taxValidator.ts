import { fixNumeric } from '../measures/numbers'
import type { Tax } from './tax'

export const taxValidator = {
  /** Converts typed texts to numbers, in place. */
  validate<T extends Tax | null | undefined>(tax: T) {
    if (!tax) return tax
    tax.discount = fixNumeric(tax.discount)
    tax.markup = fixNumeric(tax.markup)
    for (const detail of tax.details ?? []) detail.rate = fixNumeric(detail.rate)
    return tax
  },
}
