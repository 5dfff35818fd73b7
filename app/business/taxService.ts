import type { Tax } from '../../model/documents/tax'
import { http } from '../core/http/http'

/** The markup, discount and taxes that new documents begin with. */
export const taxService = {
  getTax: () => http.get<Tax>('tax'),
  /** Changes only the given fields. With `applyToExistings`, open estimates and invoices take over the settings for card payments. */
  setTax: (tax: Tax, applyToExistings?: boolean) => http.put<Tax>('tax', tax, { applyToExistings }),
  /** Gives estimates and invoices that aren't sent yet the taxes and style of the business, if they have none. */
  completeDrafts: () => http.post('drafts/complete'),
}
