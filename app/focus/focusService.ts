import type { FocusItem } from '../../model/focus'
import { http } from '../core/http/http'

export const focusService = {
  getFocus: async () => (await http.get<{ items: FocusItem[] } | undefined>('focus'))?.items ?? [],
  /** An entry was opened. */
  putFocus: ({ focusType, id }: FocusItem) => http.put('focus', { focusType, date: new Date(), id, open: true }),
}
