import type { OpenHourException, OpenHourExceptions, OpenHoursAnswer, OpenHourSlot } from '../../model/schedule'
import { timeZone } from '../core/device/timeZone'
import { http } from '../core/http/http'

interface ExceptionsQuery { startDate?: Date, personal?: boolean }

/** Returns the time zone of this device. In another zone, users still see the clock times of the business: the server converts them. */
const here = () => ({ timeZone: timeZone() })
/** Opening hours, holidays and the user's time off. Each change of the opening hours returns the whole week. */
export const openHoursService = {
  getOpenHours: () => http.get<OpenHoursAnswer>('openhours', here()),
  setOpenHour: (slot: OpenHourSlot) => http.put<OpenHoursAnswer>('openhours', slot, here()),
  addOpenHour: (slot: OpenHourSlot, requestKey?: string) => http.post<OpenHoursAnswer>('openhours', slot, { ...here(), requestKey }),
  deleteOpenHour: (id: OpenHourSlot['id']) => http.delete<OpenHoursAnswer>(`openhours/${id}`, undefined, here()),
  /** Sets the time zone of the business to that of this device. */
  moveHere: () => http.put<OpenHoursAnswer>('openhours/zone', here(), here()),
  getOpenHourExceptions: (query: ExceptionsQuery) => http.get<OpenHourExceptions>('openhourexceptions', { ...here(), ...query }),
  setOpenHourException: (item: OpenHourException) => http.put<OpenHourException>(`openhourexceptions/${item.id}`, item, here()),
  addOpenHourException: (item: OpenHourException, query: Pick<ExceptionsQuery, 'personal'> & { requestKey?: string }) =>
    http.post<OpenHourException>('openhourexceptions', item, { ...here(), ...query }),
  deleteOpenHourException: (item: OpenHourException) => http.delete(`openhourexceptions/${item.id}`),
}
