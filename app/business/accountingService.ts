import type { QuickBooksSyncMode } from '../../model/accounting'
import type { QBEmployee } from '../../model/team'
import { authPersistence } from '../core/device/authPersistence'
import { nativeBridge } from '../core/device/nativeBridge'
import { http } from '../core/http/http'
import { returnAddress } from '../core/navigation/returnAddress'

const { readFresh } = authPersistence

/** Returns what this device got when the user signed in at the accounting service, and the address to return to from there. */
const authorisation = () => ({
  code: readFresh('QuickBooks-code'), state: readFresh('QuickBooks-state'), realmId: readFresh('QuickBooks-realmId'),
  redirectUrl: returnAddress(), platform: nativeBridge.getPlatform(),
})

/** Requests to the accounting service, by way of the server. A failure with status 302 names its sign-in page: see showAccountingError. */
export const accountingService = {
  sync: (syncMode: QuickBooksSyncMode, projectIds: number[] = []) => http.post('quickbooks', { projectIds, ...authorisation(), syncMode }),
  deleteQuickBooksLink: () => http.delete('quickbooks'),
  getQBEmployees: () => http.get<{ items: QBEmployee[] }>('quickbooksemployees', authorisation()),
}
