import { money } from '../controls/display/money'
import { confirm } from '../core/dialogs/messages'
import { res, sentence } from '../core/texts/texts'

/** Asks whether to add a payment that is `excess` more than the balance of a document. */
export const confirmOverpayment = (excess: number, reason = '') => confirm({
  caption: res('PAYMENT.PAYMENT'), msg: reason + sentence('PAYMENT.TOOMUCH', money(excess)), yesText: 'PAYMENT.ADDPAYMENT', noText: 'QV.CANCEL',
})
