import { http } from '../../core/http/http'

/** A trade. */
export interface ServiceType { id: number, code: string, name: string }

export const offeredServiceService = {
  getServices: () => http.get<ServiceType[]>('service/all'),
  /** Of the business in which the page works, unless another is named; both answer its new list. */
  addService: ({ id }: ServiceType, businessId?: number | null) => http.post<ServiceType[]>('offeredservice', { id }, { businessId }),
  dropService: ({ id }: Pick<ServiceType, 'id'>, businessId?: number | null) =>
    http.delete<ServiceType[]>(`offeredservice/${id}`, undefined, { businessId }),
}
