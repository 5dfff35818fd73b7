import { http } from '../../core/http/http'

/** A trade. */
export interface ServiceType { id: number, code: string, name: string }

export const offeredServiceService = {
  getServices: () => http.get<ServiceType[]>('service/all'),
  /** Adds a trade to a business, or removes it in dropService. Default: the current business. Both return its new list of trades. */
  addService: ({ id }: ServiceType, businessId?: number | null) => http.post<ServiceType[]>('offeredservice', { id }, { businessId }),
  dropService: ({ id }: Pick<ServiceType, 'id'>, businessId?: number | null) =>
    http.delete<ServiceType[]>(`offeredservice/${id}`, undefined, { businessId }),
}
