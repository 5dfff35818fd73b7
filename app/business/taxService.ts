import type { Tax } from '../../model/documents/tax'
import { http } from '../core/http/http'

/** The markup, discount and taxes that new documents begin with. */
export const taxService = {
  getTax: () => http.get<Tax>('tax'),
  /** Changes the fields that come along. With `applyToExistings`, open estimates and invoices follow in how cards pay them. */
  setTax: (tax: Tax, applyToExistings?: boolean) => http.put<Tax>('tax', tax, { applyToExistings }),
}
