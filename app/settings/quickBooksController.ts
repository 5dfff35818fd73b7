import { computed, onUnmounted, reactive, ref } from 'vue'
import { canLinkAccounting, QuickBooksSyncMode } from '../../model/accounting'
import { accountingService } from '../business/accountingService'
import { settingsService, type OwnBusiness } from '../business/settingsService'
import { showAccountingError } from '../business/showAccountingError'
import { analyticsService } from '../core/device/analytics'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { alert } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'
import { isSignedIn, validateLogin } from '../core/user/signedIn'
import { projectService } from '../documents/projectService'
import { pageLoad } from './pageLoad'

const toAccounting = 3001

/** Controller for the link to the accounting service, with the log of what was sent there. */
export function quickBooksController() {
  const business = ref<OwnBusiness>()
  const events = ref<Awaited<ReturnType<typeof projectService.loadEventsByType>>>()
  const forceAll = ref(false)

  const loadEvents = async () => { events.value = await projectService.loadEventsByType(toAccounting, 50) }
  const loadBusiness = async () => { business.value = await settingsService.getSettings() }
  const page = isSignedIn() ? pageLoad(() => Promise.all([loadBusiness(), loadEvents()])) : undefined
  // A background request: if it fails, the next one tries again.
  const timer = page && setInterval(() => loadEvents().catch(() => {}), 15_000)
  onUnmounted(() => clearInterval(timer))

  const sync = (mode: QuickBooksSyncMode) => validateLogin(async () => {
    analyticsService.sendEvent('sync-quickbooks')
    try {
      await underWait(() => accountingService.sync(mode), { message: res('QV.SYNCWQB') })
      forceAll.value = false
      loadEvents().catch(() => {})
      alert({ caption: res('QV.SYNCWQB'), msg: res('QV.SYNCWQBRUN') })
    } catch (failure) {
      loadEvents().catch(() => {})
      showAccountingError(failure)
    }
  })

  return reactive({
    page, business, events, forceAll,
    isLinked: computed(() => !!business.value?.quickbookConfigured),
    canEdit: computed(() => !!business.value?.owner || canLinkAccounting(business.value?.role)),

    connect: () => validateLogin(() => {
      analyticsService.sendEvent('connect-quickbooks')
      if (business.value?.id) sync(QuickBooksSyncMode.Specified)
    }),
    sync: () => sync(forceAll.value ? QuickBooksSyncMode.ForceAll : QuickBooksSyncMode.Incremental),

    async unlink() {
      analyticsService.sendEvent('unlink-quickbooks')
      try {
        await underWait(accountingService.deleteQuickBooksLink)
        for (const key of ['code', 'state', 'realmId']) authPersistence.setValue(`QuickBooks-${key}`, null)
        business.value!.quickbookConfigured = false
      } catch (failure) {
        showError(failure)
      }
    },
  })
}
