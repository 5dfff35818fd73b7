import type { Contract } from '../../model/documents/contract'
import { http } from '../core/http/http'

/** The contract texts that a business keeps. */
export const contractService = {
  getContracts: () => http.get<{ items: Contract[] }>('contracts'),
  getContract: (id: number) => http.get<Contract>(`contract/${id}`),
  /** Creates or saves a contract. With `modified`, only these fields are saved, so that changes of others stay. */
  saveContract: (contract: Contract, requestKey?: string, modified?: string[]) => (contract.id
    ? http.put<Contract>(`contract/${contract.id}`, contract, { modified: modified?.join('|') })
    : http.post<Contract>('contract', contract, { requestKey })),
  deleteContract: ({ id }: Contract) => http.delete(`contract/${id}`),
}
