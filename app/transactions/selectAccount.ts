import type { TransactionAccount } from '../../model/transactions'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AccountSelector from './AccountSelector.vue'

/** Lets the user choose or create a money account. Returns an empty record for "Clear Selection", nothing for "Close". */
export const selectAccount = () =>
  askDialog<Partial<TransactionAccount>>(AccountSelector, { title: res('BD.SELACCOUNT') })
