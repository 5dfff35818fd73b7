import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import type { MenuItem } from '../controls/buttons/menuItem'
import { estimateStatusItems } from '../controls/inputs/estimateStatusItems'
import { confirm } from '../core/dialogs/messages'
import { findText, res } from '../core/texts/texts'
import { documentSteps } from './documentSteps'
import type { MoneyDocumentView } from './moneyDocumentController'

const { Draft, Pending, Sent, Viewed, Accepted, Declined, Overdue, Paid, Canceled, Archived } = Status

/** Returns the menu to change the status of an estimate or invoice. */
export function moneyDocumentStatus(screen: MoneyDocumentView): MenuItem[] {
  const { base, isInvoice, state: { project, is }, back, accept, checkSignature } = screen
  const { edit, openPayments } = documentSteps(screen)

  async function changeEstimate(status: Status) {
    if (is(Accepted) && status !== Accepted && !await confirm({
      caption: res('QV.CONFIRM'), msg: res('BD.ACCEPTEDCONF'), yesText: 'BD.CHANGE', noText: 'QV.CANCEL',
    })) return
    if (!await checkSignature(status)) return
    if (status === Draft && project().isFrozen) return edit()
    if (status === Accepted) return accept()
    await base.updateStatus(status)
    if (status === Archived && is(Archived)) back()
  }

  const invoiceRules: [Status, (() => boolean)?][] = [
    [Draft], [Pending, () => is(Pending, Paid, Overdue)], [Sent, () => is(Sent, Paid, Overdue)], [Viewed, () => is(Viewed, Overdue, Paid)],
    [Declined, () => is(Paid, Overdue)], [Overdue, () => true], [Paid], [Canceled],
  ]
  function changeInvoice(status: Status) {
    if (status === Draft && project().isFrozen) return edit()
    // An open balance must be paid first.
    if (status === Paid && !base.isFullyPaid()) return openPayments({ tab: 'payment' })
    base.updateStatus(status)
  }
  return isInvoice
    ? invoiceRules.map(([status, isDisabled]) => ({
      label: findText(`STATUS.${status}`), selected: () => is(status), callback: () => changeInvoice(status), disabled: () => isDisabled?.() ?? false,
    }))
    : estimateStatusItems(() => project().status, changeEstimate)
}
