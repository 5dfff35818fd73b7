import type { OpenHourException, OpenHourExceptions, OpenHoursAnswer, OpenHourSlot } from '../../model/schedule'
import { timeZone } from '../core/device/timeZone'
import { http } from '../core/http/http'

interface ExceptionsQuery { startDate?: Date, personal?: boolean }

/**
 * When the business is open, its holidays and the user's time off. Changes of the week answer all of it. Whoever is elsewhere reads the
 * clock times of the business, too, so the server needs to know by which clock this device shows its moments.
 */
const here = () => ({ timeZone: timeZone() })
export const openHoursService = {
  getOpenHours: () => http.get<OpenHoursAnswer>('openhours', here()),
  setOpenHour: (slot: OpenHourSlot) => http.put<OpenHoursAnswer>('openhours', slot, here()),
  addOpenHour: (slot: OpenHourSlot, requestKey?: string) => http.post<OpenHoursAnswer>('openhours', slot, { ...here(), requestKey }),
  deleteOpenHour: (id: OpenHourSlot['id']) => http.delete<OpenHoursAnswer>(`openhours/${id}`, undefined, here()),
  /** The business has its hours where this device is now. */
  moveHere: () => http.put<OpenHoursAnswer>('openhours/zone', here(), here()),
  getOpenHourExceptions: (query: ExceptionsQuery) => http.get<OpenHourExceptions>('openhourexceptions', { ...here(), ...query }),
  setOpenHourException: (item: OpenHourException) => http.put<OpenHourException>(`openhourexceptions/${item.id}`, item, here()),
  addOpenHourException: (item: OpenHourException, query: Pick<ExceptionsQuery, 'personal'> & { requestKey?: string }) =>
    http.post<OpenHourException>('openhourexceptions', item, { ...here(), ...query }),
  deleteOpenHourException: (item: OpenHourException) => http.delete(`openhourexceptions/${item.id}`),
}
