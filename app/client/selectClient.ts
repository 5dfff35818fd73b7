import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import ClientSelector from './ClientSelector.vue'
import type { ClientChoice, SelectClientOptions } from './events'

/** Lets the user choose or create a client. Returns empty records for "Clear Selection", nothing for "Cancel". */
export function selectClient(options: SelectClientOptions = {}) {
  analyticsService.sendEvent('select-client', `clientId: ${options.client?.id}`)
  return askDialog<ClientChoice>(ClientSelector, { title: res('BD.SELCLIENT'), props: options, scrollOff: true })
}
