import type { TransactionAccount } from '../../model/transactions'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AccountEdit from './AccountEdit.vue'

/** Edits a money account, or makes one. Answers it, or null when it is deleted. With `isChoice` only its name is asked for. */
export const editAccount = (account: Partial<TransactionAccount> = { disabled: false }, { isChoice = false } = {}) =>
  askDialog<TransactionAccount | null>(AccountEdit, { title: res('SETTINGS.ACCOUNT'), props: { account, isChoice } })
