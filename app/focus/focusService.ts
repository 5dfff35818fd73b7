import type { FocusItem } from '../../model/focus'
import { http } from '../core/http/http'

export const focusService = {
  getFocus: async () => (await http.get<{ items: FocusItem[] } | undefined>('focus'))?.items ?? [],
  /** Tells the server that the user has opened an entry. */
  putFocus: ({ focusType, id }: FocusItem) => http.put('focus', { focusType, date: new Date(), id, open: true }),
}
