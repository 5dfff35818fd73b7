import { http } from '../../core/http/http'

/** A trade. */
export interface ServiceType { id: number, code: string, name: string }

export const offeredServiceService = {
  getServices: () => http.get<ServiceType[]>('service/all'),
  /** Of the own business; both answer its new list. */
  addService: ({ id }: ServiceType) => http.post<ServiceType[]>('offeredservice', { id }),
  dropService: ({ id }: Pick<ServiceType, 'id'>) => http.delete<ServiceType[]>(`offeredservice/${id}`),
}
