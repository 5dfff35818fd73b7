import { onScopeDispose, reactive } from 'vue'
import { BankSyncMode } from '../../model/transactions'
import { settingsService } from '../business/settingsService'
import { showError } from '../core/dialogs/errors'
import { alert, confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'
import { projectService } from '../documents/projectService'
import { bankService } from './bankService'
import { linkBank } from './linkBank'

const syncEvent = 3002

/** Controller for the link to the bank: connects it, fetches transactions, and lists when that happened. */
export function bankLinkController() {
  const view = reactive({
    linked: false, isBusy: false,
    events: undefined as Awaited<ReturnType<typeof projectService.loadEventsByType>> | undefined,
    /** Undefined until the settings are loaded. */
    autoSync: undefined as boolean | undefined,
    connect: () => run(connect),
    unlink, setAutoSync,
  })

  const loadEvents = () => projectService.loadEventsByType(syncEvent, 8).then((events) => { view.events = events })

  /** Runs a task unless another one is running, and shows its failure. */
  async function run(work: () => Promise<unknown>) {
    if (view.isBusy) return
    view.isBusy = true
    await work().catch(showError)
    view.isBusy = false
  }

  async function sync(mode: BankSyncMode): Promise<string | undefined> {
    const { linked, linkToken, userNotAllowed, loginRequired } = await bankService.syncTransactions(mode)
    view.linked = !!linked
    if (userNotAllowed && mode === BankSyncMode.SyncLastTransactions) {
      alert({ caption: res('ERROR.CAPTION'), msg: res('SETTINGS.ONLYOWNERACCCAN') })
    } else if (loginRequired && linkToken) {
      await link(linkToken)
    }
    await loadEvents()
    return linkToken
  }

  async function link(linkToken: string) {
    const publicToken = await linkBank(linkToken)
    if (!publicToken) return
    await bankService.postAccessToken(publicToken)
    view.linked = true
    await sync(BankSyncMode.SyncLastTransactions)
  }

  async function connect() {
    // Another member may have linked the bank meanwhile.
    const linkToken = view.linked ? undefined : await sync(BankSyncMode.ConnectOnly)
    if (view.linked) await sync(BankSyncMode.SyncLastTransactions)
    else if (linkToken) await link(linkToken)
  }

  async function unlink() {
    if (!await confirm({ caption: res('QV.CONFIRM'), msg: res('BD.UNLINKPLAID'), danger: true })) return
    await run(async () => {
      await underWait(bankService.deleteAccessToken)
      view.linked = false
    })
  }

  /** Switches the automatic loading of transactions. If the server refuses the change, the stored value is shown again. */
  async function setAutoSync(autoSyncBankingTransactions: boolean) {
    const before = view.autoSync
    view.autoSync = autoSyncBankingTransactions
    await underWait(() => settingsService.setSettings({ autoSyncBankingTransactions })).catch((failure) => {
      view.autoSync = before
      showError(failure)
    })
  }

  run(() => sync(BankSyncMode.ConnectOnly))
  settingsService.getSettings().then(({ autoSyncBankingTransactions }) => { view.autoSync = !!autoSyncBankingTransactions }, showError)
  const timer = setInterval(() => loadEvents().catch(() => {}), 15_000)
  onScopeDispose(() => clearInterval(timer))
  return view
}
