import type { FocusItem } from '../../model/focus'
import { http } from '../core/http'

export const focusService = {
  getFocus: () => http.get<{ items: FocusItem[] }>('focus'),
  /** An entry was opened. */
  putFocus: ({ focusType, id }: FocusItem) => http.put('focus', { focusType, date: new Date(), id, open: true }),
}
