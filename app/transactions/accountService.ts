import type { TransactionAccount } from '../../model/transactions'
import { http } from '../core/http/http'
import { recordService } from '../core/http/recordService'

/** Where the money of the business lies. */
export const accountService = {
  ...recordService<TransactionAccount>('transactionaccounts'),
  getAccounts: async (query: { enabledOnly?: true } = {}) =>
    (await http.get<{ items: TransactionAccount[] }>('transactionaccounts', query)).items,
}
