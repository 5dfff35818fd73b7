import { http } from '../../core/requests/http'

/** A trade. */
export interface ServiceType { id: number, code: string, name: string }

export const offeredServiceService = {
  getServices: () => http.get<ServiceType[]>('service/all'),
}
