import { NotificationTopic } from '../../model/notifications'
import { toAmount } from '../../model/cents'
import { ChatEventType } from '../../model/chat'
import { findCurrency } from '../../model/currencies'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { isOffer, ProjectType } from '../../model/documents/projectType'
import { floatToMoney } from '../../model/money'
import { notifyFeed } from '../chat/feeds'
import type { Server } from '../core/server'
import type { RequestContext } from '../core/route'
import { translate } from '../core/texts'
import { notifyOfDocument } from '../documents/documentNews'
import { DocumentEvent, noteEvent } from '../history/eventLog'
import { isOnline, paymentText, type DocumentPayment } from './paymentStore'

/** The statuses of an estimate that is neither accepted nor declined. */
const open: unknown[] = [
  ProjectStatus.Draft, ProjectStatus.Pending, ProjectStatus.Sent, ProjectStatus.Viewed, ProjectStatus.Failed, ProjectStatus.Bidded,
]

/** Updates the document, its history, the client's feed and the members after a payment or refund. */
export function received(server: Server, ctx: RequestContext, { id: payment, project: id, type, charged }: DocumentPayment) {
  const { db, documents, payments: store } = server
  const project = documents.get(id)!
  const isRefund = charged < 0
  const accepts = isOffer(project.typeId) && !isRefund && open.includes(project.status)
  // A draft invoice becomes Pending with its first payment, so that the rest counts as unpaid, even if it was never sent.
  const begins = project.typeId === ProjectType.Invoice && project.status === ProjectStatus.Draft
  documents.put(id, { isFrozen: true, ...accepts && { status: ProjectStatus.Accepted }, ...begins && { status: ProjectStatus.Pending } })
  store.settle(id)
  // The invoice may have been canceled while the client was paying.
  if (!isRefund) store.passOn(id)
  const event = isRefund
    ? isOnline(type) ? DocumentEvent.OnlineRefund : DocumentEvent.Refund
    : isOnline(type) ? DocumentEvent.OnlinePayment : DocumentEvent.Payment
  noteEvent(db, id, event, paymentText(type, charged))
  const eventType = isRefund ? ChatEventType.FeedRefund : ChatEventType.FeedPayment
  const { name, shareId, currency } = project
  notifyFeed(server, project.clientId, { eventType, name, shareId, amount: toAmount(charged), currency, payment })
  if (isRefund) return
  const amount = floatToMoney(toAmount(charged), findCurrency(currency))
  notifyOfDocument(server, ctx, project, NotificationTopic.PaymentReceived, (language, name) =>
    translate(language, 'paid', `${amount}, ${translate(language, project.isInvoice ? 'invoiceFile' : 'estimateFile', name)}`))
}
