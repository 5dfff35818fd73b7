import type { Contract } from '../../model/documents/contract'
import { changedFields } from '../../model/objects'
import { http } from '../core/http/http'

/** The contract texts that a business keeps. */
export const contractService = {
  getContracts: () => http.get<{ items: Contract[] }>('contracts'),
  getContract: (id: number) => http.get<Contract>(`contract/${id}`),
  /** Creates or saves a contract. With `before`, only fields that differ from it are saved, so that changes of others stay. */
  saveContract: (contract: Contract, requestKey?: string, before?: Contract) => (contract.id
    ? http.put<Contract>(`contract/${contract.id}`, contract, { modified: before && changedFields(before, contract).join('|') })
    : http.post<Contract>('contract', contract, { requestKey })),
  deleteContract: ({ id }: Contract) => http.delete(`contract/${id}`),
}
