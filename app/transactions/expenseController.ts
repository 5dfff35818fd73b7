import { onScopeDispose, reactive, shallowRef } from 'vue'
import type { Tax } from '../../model/documents/tax'
import { beforeTaxesOf, expenseTaxes, type Expense } from '../../model/transactions'
import { isImage, type Attachment } from '../../model/attachment'
import { deepClone } from '../../model/objects'
import { recordPictures } from '../attachments/recordPictures'
import { taxService } from '../business/taxService'
import { money } from '../controls/display/money'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { addressParams } from '../core/navigation/addressParams'
import { useScreen } from '../core/navigation/screen'
import { editedRecord } from '../core/records/editedRecord'
import { res } from '../core/texts/texts'
import { businessDate } from '../core/user/businessDates'
import { getUserProfile } from '../core/user/profile'
import { expenseService } from './expenseService'
import { readReceipt } from './readReceipt'
import ReceiptChoice from './ReceiptChoice.vue'
import { receiptFields } from './receiptFields'
import { leaveTransaction, titleOf } from './transactionPlace'

type OpenExpense = Expense & { images?: Attachment[] }

/** Calculates the amount before taxes, and each tax, from the amount paid. */
const split = (expense: OpenExpense) => Object.assign(expense, { beforeTaxes: beforeTaxesOf(expense) })

/** Controller of the screen of one expense, with its taxes and receipts. */
export function expenseController() {
  const { expenseId } = addressParams()
  const back = useScreen({ title: 'TRANSACTION.TITLE', back: leaveTransaction })
  const view = editedRecord<OpenExpense>({ ...expenseService, get: async (id) => split(await expenseService.get(id)) }, {
    path: '/expense', id: expenseId, back, right: () => getUserProfile().expenses, deleteCaption: 'EXPENSE.DELETE',
    title: ({ name, date, value }) => name || titleOf(date, money(value)),
  })
  const expense = () => view.record!

  /** Taxes of the business, offered for an expense without taxes. */
  const usual = shallowRef<Tax>({})
  taxService.getTax().then((tax) => { usual.value = tax }, showError)
  const shownTaxes = (tax: Expense['tax']) => tax?.details?.filter(({ enable }) => enable) ?? []

  const pictures = recordPictures(view, 'expense')

  let isLeft = false
  onScopeDispose(() => { isLeft = true })
  const dayOf = (date?: string | null) => businessDate(date ?? NaN).toDateString()
  /** Reads a receipt. If it differs from the expense, the user can apply its values. */
  async function scan(uploadId: number) {
    const read = receiptFields(await readReceipt(uploadId) ?? {})
    if (isLeft) return
    const { name, date, value } = expense()
    const isSame = (read.name ?? name) === name && (read.value ?? value) === value
      && (!read.date || dayOf(read.date) === dayOf(date))
    if (isSame || !await askDialog(ReceiptChoice, { title: res('QV.CONFIRM'), popupStyle: true, props: { read } })) return
    split(Object.assign(expense(), read))
  }

  return reactive({
    view, pictures,
    /** The newest receipt, shown beside the "Scan" button. */
    receipt: () => expense().images?.filter(isImage).at(-1),
    amountChanged: () => { split(expense()) },
    beforeTaxesChanged: (amount: number | null) => { expense().value = expenseTaxes(expense().tax).calc(amount ?? 0) },
    taxes: () => shownTaxes(expense().tax),
    canAddTaxes: () => !expense().tax && shownTaxes(usual.value).length > 0,
    addTaxes: () => { split(Object.assign(expense(), { tax: { details: deepClone(usual.value.details) } })) },
    removeTaxes: () => { split(Object.assign(expense(), { tax: null })) },
    scanned: {
      ...pictures.pictures,
      done(result: Parameters<typeof pictures.pictures.done>[0]) {
        pictures.pictures.done(result)
        scan(result.id)
      },
    },
  })
}
