import type { TransactionAccount } from '../../model/transactions'
import { http } from '../core/http/http'
import { recordService } from '../core/http/recordService'

/** Requests for the money accounts of the business. */
export const accountService = {
  ...recordService<TransactionAccount>('transactionaccounts'),
  getAccounts: async (query: { enabledOnly?: true } = {}) =>
    (await http.get<{ items: TransactionAccount[] }>('transactionaccounts', query)).items,
}
