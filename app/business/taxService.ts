import type { Tax } from '../../model/documents/tax'
import { http } from '../core/requests/http'

/** The markup, discount and taxes that new documents begin with. */
export const taxService = {
  getTax: () => http.get<Tax>('tax'),
  setTax: (tax: Tax) => http.put<Tax>('tax', tax),
}
