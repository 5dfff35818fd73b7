import type { Mileage } from '../../model/mileages'
import { http } from '../core/http/http'
import { recordService } from '../core/http/recordService'
import type { Lists } from '../core/records/pagedList'

/** Requests for mileages: distances driven for the business. */
export const mileageService = {
  ...recordService<Mileage>('mileage'),
  getMileages: (query: object) => http.get<Lists<Mileage>>('mileages', query),
}
