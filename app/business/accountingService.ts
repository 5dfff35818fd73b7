import type { QuickBooksSyncMode } from '../../model/accounting'
import type { QBEmployee } from '../../model/team'
import { authPersistence } from '../core/device/authPersistence'
import { nativeBridge } from '../core/device/nativeBridge'
import { http } from '../core/http/http'
import { returnAddress } from '../core/navigation/returnAddress'

/** What the service's own sign-in gave to this device, and where that leads back to. */
const authorisation = () => ({
  code: authPersistence.getQuickBooksCode(), state: authPersistence.getQuickBooksState(), realmId: authPersistence.getQuickBooksRealmId(),
  redirectUrl: returnAddress(), platform: nativeBridge.getPlatform(),
})

/** The accounting service behind the server. A failure of status 302 tells where to sign in there: see showAccountingError. */
export const accountingService = {
  sync: (syncMode: QuickBooksSyncMode, projectIds: number[] = []) => http.post('quickbooks', { projectIds, ...authorisation(), syncMode }),
  deleteQuickBooksLink: () => http.delete('quickbooks'),
  getQBEmployees: () => http.get<{ items: QBEmployee[] }>('quickbooksemployees', authorisation()),
}
