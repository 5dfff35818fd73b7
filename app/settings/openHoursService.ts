import type { OpenHourException, OpenHourExceptions, OpenHoursAnswer, OpenHourSlot } from '../../model/schedule'
import { http } from '../core/http/http'

interface ExceptionsQuery { startDate?: Date, personal?: boolean }

/** When the business is open, its holidays and the user's time off. Changes of the week answer all of it. */
export const openHoursService = {
  getOpenHours: () => http.get<OpenHoursAnswer>('openhours'),
  setOpenHour: (slot: OpenHourSlot) => http.put<OpenHoursAnswer>('openhours', slot),
  addOpenHour: (slot: OpenHourSlot, requestKey?: string) => http.post<OpenHoursAnswer>('openhours', slot, { requestKey }),
  deleteOpenHour: (id: OpenHourSlot['id']) => http.delete<OpenHoursAnswer>(`openhours/${id}`),
  getOpenHourExceptions: (query: ExceptionsQuery) => http.get<OpenHourExceptions>('openhourexceptions', query),
  setOpenHourException: (item: OpenHourException) => http.put<OpenHourException>(`openhourexceptions/${item.id}`, item),
  addOpenHourException: (item: OpenHourException, query: Pick<ExceptionsQuery, 'personal'> & { requestKey?: string }) =>
    http.post<OpenHourException>('openhourexceptions', item, query),
  deleteOpenHourException: (item: OpenHourException) => http.delete(`openhourexceptions/${item.id}`),
}
