import { reactive, ref } from 'vue'
import type { Income, Payment } from '../../model/documents/payment'
import { ShareAction } from '../../model/documents/shareAction'
import { showroomService } from '../business/showroomService'
import { clientService } from '../client/clientService'
import type { MenuItem } from '../controls/buttons/menuItem'
import { money } from '../controls/display/money'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast, hasListener } from '../core/events'
import { addressParams } from '../core/navigation/addressParams'
import { useScreen } from '../core/navigation/screen'
import { editedRecord } from '../core/records/editedRecord'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { sendingService } from '../documents/sendingService'
import { confirmBalance } from '../payments/confirmOverpayment'
import { incomeService } from '../payments/paymentsService'
import '../share/shareOptions'
import { leaveTransaction, titleOf } from './transactionPlace'

/** Controller of the screen of one income. If it pays a document, a receipt can be sent to the client. */
export function incomeController() {
  const { incomeId } = addressParams()
  const back = useScreen({ title: 'INCOME.TITLE', back: leaveTransaction })
  /** The loaded income belongs to a document: it counts as confirmed, and is stored as such with the next save. */
  const isPayment = ref(false)
  /** The document whose balance was already compared with the income, now or when the income was validated. */
  let checkedId: number | null | undefined
  const view = editedRecord<Income>({
    ...incomeService,
    async get(id) {
      const found = await incomeService.get(id)
      isPayment.value = !!found.projectId
      checkedId = found.amount && found.validated ? found.projectId : undefined
      return found
    },
  }, {
    path: '/income', id: incomeId, back, right: () => getUserProfile().invoices, deleteCaption: 'INCOME.DELETE',
    title: ({ date, amount }) => titleOf(date, money(amount)),
  })
  const income = () => view.record!
  const isValidated = () => isPayment.value || !!income().validated
  const { saveAndLeave } = view

  /** Asks the user if the income is more than the balance of its document. Resolves to whether it can be saved. */
  async function isDue() {
    const { projectId, code } = income()
    // The amount of an online payment can include a fee, which is not a part of the balance.
    if (projectId !== checkedId && !code && !await confirmBalance(income())) return false
    checkedId = projectId
    return true
  }

  view.saveAndLeave = async () => {
    income().validated = isValidated()
    if (await isDue()) await saveAndLeave()
  }

  async function sendReceipt() {
    if (!await isDue()) return
    income().validated = isValidated()
    try {
      await view.save()
    } catch {
      return // The failure is shown already.
    }
    const { amount, type, date, clientId, projectId, projectName, invoiceId } = income()
    const document = { id: projectId!, name: projectName, isInvoice: !!invoiceId }
    try {
      const [business, client] = await underWait(() => Promise.all([
        showroomService.getShowroom(), clientId ? clientService.getClient(clientId) : undefined,
      ]))
      broadcast('show-share', {
        showEmail: true, business, client, project: document, payment: { amount: amount ?? 0, paymentType: type as Payment['paymentType'], paidOn: date },
        sendEmail: ({ email }) => sendingService.sendByEmail(document, { action: ShareAction.PaymentReceiptEmail, ...email }),
        sendSms: ({ sms }) => sendingService.sendSms(document, { action: ShareAction.PaymentReceiptSMS, ...sms }),
      })
    } catch (failure) {
      showError(failure, { retry: sendReceipt })
    }
  }

  const more: MenuItem[] = [{
    label: res('PAYMENT.SENDRECEIPT'), icon: 'mail', visible: () => hasListener('show-share'), disabled: () => !view.record?.projectId,
    callback: sendReceipt,
  }]

  return reactive({
    view, isValidated,
    validate(value: boolean) {
      isPayment.value = false
      income().validated = value
    },
    /** Card payments can't be changed: their data comes from the payment provider. */
    isFixed: () => view.isReadOnly || income().type === 'credit',
    isValidatedFixed: () => view.isReadOnly || (isValidated() && !!income().projectId),
    more,
  })
}
