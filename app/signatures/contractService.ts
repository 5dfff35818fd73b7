import type { Contract } from '../../model/documents/contract'
import { http } from '../core/http/http'

/** The contract texts that a business keeps. */
export const contractService = {
  getContracts: () => http.get<{ items: Contract[] }>('contracts'),
  getContract: (id: number) => http.get<Contract>(`contract/${id}`),
  saveContract: (contract: Contract, requestKey?: string) =>
    contract.id ? http.put<Contract>(`contract/${contract.id}`, contract) : http.post<Contract>('contract', contract, { requestKey }),
  deleteContract: ({ id }: Contract) => http.delete(`contract/${id}`),
}
