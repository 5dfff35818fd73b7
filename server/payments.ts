import * as v from 'valibot'
import { isEditable } from '../model/accessRights'
import { toAmount, toCents } from '../model/cents'
import { ChatEventType } from '../model/chat'
import { styleTemplate } from '../model/documents/documentStyle'
import { invoiceInfoRecord } from '../model/documents/invoiceInfo'
import { incomeRecord, paymentRecord, TransactionKind, type Income, type Payment } from '../model/documents/payment'
import { ProjectStatus } from '../model/documents/projectStatus'
import { ProjectType } from '../model/documents/projectType'
import { cardProvider, newCode } from './cardProvider'
import { convenienceFee } from './convenienceFee'
import { sql } from './core/database'
import type { House } from './core/house'
import { check, forbidden, notFound, Refusal } from './core/refusal'
import type { Ask, MemberAsk } from './core/route'
import { wayBack } from './core/site'
import { html, showPage } from './core/smallPage'
import { say } from './core/texts'
import { newSecret } from './core/tokens'
import type { StoredDocument } from './documentStore'
import { DocumentEvent, noteEvent } from './eventLog'
import { tellFeed } from './feeds'
import { paymentStore, type PaymentRow } from './paymentStore'
import { tellOwner } from './tellOwner'

interface Charge { charged: number, fee: number, code: string | null, isPaypal: boolean }

const online = ['stripe', 'paypal']
const closed: unknown[] = [ProjectStatus.Draft, ProjectStatus.Declined, ProjectStatus.Canceled, ProjectStatus.Deleted]

/** What is paid on estimates and invoices: by hand, by card and by PayPal, with refunds. */
export function payments(house: House) {
  const { route, db, documents } = house
  const store = paymentStore(house)
  documents.moved.push(({ id, typeId }) => {
    // Another invoice of the estimate may count what was paid there, from now on.
    const estimate = typeId === ProjectType.Invoice && store.sourceOf(id)
    if (estimate) store.settle(estimate.id)
  })

  const shown = ({ id, type, charged, fee, tip, paidOn, approved }: PaymentRow): Payment =>
    ({ id, amount: toAmount(charged), paymentType: type, feeAmount: toAmount(fee), tipAmount: toAmount(tip), paidOn, approved: !!approved })

  const documentOf = (ask: Ask, id: unknown) => documents.get(documents.read(ask, id as string).id)!

  function infoOf(ask: Ask, id: unknown) {
    const project = documentOf(ask, id)
    const { name, status, dueDays, template, isFrozen, paidOnCreation } = project
    const { estimatedCostWithTax } = documents.lines.total(project.id)
    return {
      id: project.id, name, status, dueDays, template, isFrozen, payments: store.of(project.id).map(shown),
      totalDue: toAmount(toCents(estimatedCostWithTax) - toCents(paidOnCreation)), balance: toAmount(store.balanceOf(project)),
    }
  }

  route('GET invoice/:id', 'anyone', (ask) => infoOf(ask, ask.params.id))
  route('PUT invoice/:id', 'anyone', (ask) => {
    const project = documents.changeable(ask, ask.params.id)
    const { name, dueDays, template } = check(v.partial(invoiceInfoRecord), ask.body)
    if (name && name !== project.name && documents.isNameTaken(documents.workspaceOf(project.id), { ...project, name }, project.id)) {
      throw new Refusal(409, 'nameTaken')
    }
    documents.put(project.id, {
      ...name !== undefined && { name }, ...dueDays !== undefined && { dueDays }, ...template && { template: styleTemplate(template) },
    })
    return infoOf(ask, project.id)
  })

  /** The page of the client may take what is open, by card or PayPal, as the business allows. */
  function checkPayer(project: StoredDocument, payment: Payment, base: number) {
    const { creditCardMax } = project.tax ?? {}
    if (!online.includes(payment.paymentType)) throw forbidden()
    if (closed.includes(project.status) || project.replacedBy) throw new Refusal(400, 'notPayable')
    if (base <= 0 || base > store.balanceOf(project) || (creditCardMax && base > toCents(creditCardMax))) throw new Refusal(400, 'invalid', 'amount')
  }

  /** What may be given back: what was paid on this document itself. */
  function checkRefund(project: StoredDocument, cents: number) {
    if (-cents > store.paidOn(project.id)) throw new Refusal(400, 'invalid', 'amount')
  }

  /** The fee is worked out anew: a page may have been left open, or changed. */
  function feeOf(project: StoredDocument, { amount, feeAmount, paymentType }: Payment) {
    if (!project.tax?.applyCreditCardConvenienceFee || !online.includes(paymentType) || amount < 0) return 0
    const fee = toCents(convenienceFee(house, toAmount(toCents(amount) - toCents(feeAmount))))
    if (fee !== toCents(feeAmount)) throw new Refusal(400, 'invalid', 'feeAmount')
    return fee
  }

  route('POST payment/:id', 'anyone', async (ask) => {
    const project = documentOf(ask, ask.params.id)
    const payment = check(v.partial(paymentRecord), ask.body) as Payment
    const charged = toCents(payment.amount)
    const isTeam = documents.isOwn(ask, project.id)
    const fee = feeOf(project, payment)
    if (!payment.paymentType || !charged) throw new Refusal(400, 'invalid', 'amount')
    if (!isTeam) {
      checkPayer(project, payment, charged - fee)
    } else {
      const { rights } = ask.caller!
      documents.current(ask, project.id)
      if (!isEditable(rights.invoices) || !isEditable(rights.incomes)) throw forbidden()
    }
    if (charged < 0) checkRefund(project, charged)

    const isPaypal = payment.paymentType === 'paypal' && charged > 0
    const requestKey = ask.query.requestKey
    const code = payment.paymentType === 'stripe'
      ? charged > 0
        ? await cardProvider.charge({ token: payment.stripeCardToken ?? '', cents: charged, requestKey })
        : await cardProvider.refund({ code: store.of(project.id).findLast(({ type }) => type === 'stripe')?.code ?? null, cents: -charged, requestKey })
      : payment.paymentType === 'paypal' && !isPaypal ? newCode() : null
    // What follows is written together, once the money has moved.
    return () => keep(ask, project, payment, { charged, fee, code, isPaypal })
  })

  function keep(ask: Ask, project: StoredDocument, payment: Payment, { charged, fee, code, isPaypal }: Charge) {
    const secret = isPaypal ? newSecret() : null
    const { id } = db.get<{ id: number }>(sql`
      insert into payment (workspace, user, project, type, charged, fee, tip, paidOn, approved, secret, code)
      values (${documents.workspaceOf(project.id)}, ${project.userId}, ${project.id}, ${payment.paymentType}, ${charged}, ${fee}, 0,
        ${payment.date ? new Date(payment.date) : new Date()}, ${!isPaypal}, ${secret}, ${code}) returning id`)!
    if (isPaypal) {
      const { protocol, host } = ask.request
      const returnUrl = `${protocol}://${host}/payment-received/${documents.isOwn(ask, project.id) ? project.id : project.shareId}`
      return { redirectUrl: `/vostrand/api/paypal/${secret}?${new URLSearchParams({ returnUrl })}` }
    }
    received(ask, store.get(id)!)
    return code ? { confirmationId: code } : {}
  }

  /** What follows from money that has come or gone. */
  function received(ask: Ask, { project: id, type, charged }: PaymentRow) {
    const project = documents.get(id)!
    const isRefund = charged < 0
    const isOnline = online.includes(type)
    const accepts = project.typeId === ProjectType.Estimate && !isRefund && !closed.slice(1).includes(project.status)
      && project.status !== ProjectStatus.Invoiced && project.status !== ProjectStatus.Accepted
    documents.put(id, { isFrozen: true, ...accepts && { status: ProjectStatus.Accepted } })
    store.settle(id)
    const event = isRefund
      ? isOnline ? DocumentEvent.OnlineRefund : DocumentEvent.Refund
      : isOnline ? DocumentEvent.OnlinePayment : DocumentEvent.Payment
    noteEvent(db, id, event, valueOf(type, charged))
    const eventType = isRefund ? ChatEventType.FeedRefund : ChatEventType.FeedPayment
    const { name, shareId, currency } = project
    tellFeed(house, project.clientId, { eventType, name, shareId, amount: toAmount(charged), currency })
    if (!documents.isOwn(ask, id)) tellOwner(house, ask, project, 'paid')
  }
  const valueOf = (type: string, cents: number) => `${type.toUpperCase()},${toAmount(cents).toFixed(2)}`

  /** Approves what the provider says was paid, never because the caller says so. Asked again, it answers the same. */
  route('PUT payment/:id', 'anyone', (ask) => {
    const project = documentOf(ask, ask.params.id)
    const payment = store.bySecret(check(v.object({ id: v.string() }), ask.body).id)
    if (!payment?.paid || payment.project !== project.id) throw new Refusal(400, 'notPaid')
    if (!payment.approved) {
      db.run(sql`update payment set approved = 1, paidOn = ${new Date()} where id = ${payment.id}`)
      received(ask, payment)
    }
    return { confirmationId: payment.code }
  })

  // PayPal needs a contract, so a page of this server stands in for it.
  route('GET paypal/:secret', 'public', ({ params, query, language, request }, reply) => {
    const payment = store.bySecret(params.secret)
    if (!payment) throw notFound()
    return showPage(reply, language, 'PayPal', html`
<p>${say(language, 'trialPayments')}</p>
<form method="post"><button>${say(language, 'payNow', toAmount(payment.charged).toFixed(2))}</button></form>
<a href="${wayBack(query.returnUrl, request).href}">${say(language, 'cancel')}</a>`)
  })
  route('POST paypal/:secret', 'public', ({ params, query, request }, reply) => {
    const payment = store.bySecret(params.secret)
    if (!payment) throw notFound()
    if (!payment.paid) db.run(sql`update payment set code = ${newCode()} where id = ${payment.id}`)
    const back = wayBack(query.returnUrl, request)
    for (const [name, value] of Object.entries({ guid: params.secret, PayerID: 'trial', paymentId: String(payment.id) })) back.searchParams.set(name, value)
    return reply.redirect(back.href, 303)
  })
  route('GET stripe', 'public', () => ({ stripePublicKey: 'trial' }))

  // ---- Each payment is an income of the business, too ----

  function incomeOf(ask: MemberAsk) {
    const payment = store.get(ask.params.id)
    if (!payment) throw notFound()
    documents.current(ask, payment.project)
    return payment
  }
  const asIncome = ({ id, user, project, type, charged, paidOn, code, name, description }: PaymentRow): Income => {
    const document = documents.get(project)
    return {
      id, userId: user, projectId: project, clientId: document?.clientId, name: name ?? document?.name, description, code, validated: true,
      typeId: TransactionKind.Payment, type: online.includes(type) ? 'credit' : type, amount: toAmount(charged), date: paidOn,
      invoiceId: document?.typeId === ProjectType.Invoice ? project : null,
    }
  }
  route('GET income/:id', 'incomes', (ask) => asIncome(incomeOf(ask)))
  route('PUT income/:id', 'incomes', (ask) => {
    const payment = incomeOf(ask)
    const { name, description, type, amount, date } = check(v.partial(incomeRecord), ask.body)
    // What a provider has charged keeps amount, date and type.
    const isOwn = !online.includes(payment.type)
    const next = {
      ...payment, name: name ?? payment.name, description: description ?? payment.description,
      ...isOwn && {
        type: type && ['cash', 'check', 'debit'].includes(type) ? type : payment.type,
        charged: amount == null ? payment.charged : toCents(amount), paidOn: date ? new Date(date).toISOString() : payment.paidOn,
      },
    }
    if (next.charged < 0) checkRefund(documents.get(payment.project)!, next.charged - Math.min(payment.charged, 0))
    db.run(sql`update payment set name = ${next.name}, description = ${next.description}, type = ${next.type}, charged = ${next.charged},
      paidOn = ${next.paidOn} where id = ${payment.id}`)
    store.settle(payment.project)
    noteEvent(db, payment.project, DocumentEvent.PaymentChanged, valueOf(next.type, next.charged))
    return asIncome(store.get(payment.id)!)
  })
  route('DELETE income/:id', 'incomes', (ask) => {
    const payment = incomeOf(ask)
    if (online.includes(payment.type)) throw forbidden()
    db.run(sql`delete from payment where id = ${payment.id}`)
    store.settle(payment.project)
    noteEvent(db, payment.project, DocumentEvent.PaymentDeleted, valueOf(payment.type, payment.charged))
  })

  /** The estimate with its newest invoice: a payment may belong to either. */
  route('GET paymentsourceprojects/:id', 'user', (ask) => {
    const { id, typeId } = documents.current(ask, ask.params.id)
    return { projectList: [{ id, typeId, invoiceProjectId: store.invoicesOf(id).at(-1)?.id }] }
  })
}
