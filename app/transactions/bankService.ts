import type { BankSyncMode, BankSyncStatus } from '../../model/transactions'
import { nativeBridge } from '../core/device/nativeBridge'
import { http } from '../core/http/http'

/** Requests for the link between the business and its bank. */
export const bankService = {
  syncTransactions: (syncmode: BankSyncMode) => http.get<BankSyncStatus>('synctransactions', { syncmode, platform: nativeBridge.getPlatform() }),
  postAccessToken: (publicToken: string) => http.post('synctransactions', { publicToken }),
  deleteAccessToken: () => http.delete('synctransactions'),
}
