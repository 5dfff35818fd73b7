import type { TransactionAccount } from '../../model/transactions'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AccountEdit from './AccountEdit.vue'

/** Lets the user edit or create a money account. Returns the account, or null if it was deleted. `isChoice` asks only for its name. */
export const editAccount = (account: Partial<TransactionAccount> = { disabled: false }, { isChoice = false } = {}) =>
  askDialog<TransactionAccount | null>(AccountEdit, { title: res('SETTINGS.ACCOUNT'), props: { account, isChoice } })
