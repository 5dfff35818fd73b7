import * as v from 'valibot'
import { toAmount } from '../../model/cents'
import { findCurrency } from '../../model/currencies'
import { isPayable } from '../../model/documents/paymentAmounts'
import { floatToMoney } from '../../model/money'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { check } from '../core/httpError'
import type { RequestContext } from '../core/route'
import { wayBack } from '../core/site'
import { html, showPage } from '../core/smallPage'
import { translate } from '../core/texts'
import { newCode } from './cardProvider'
import { isPaidSince, type DocumentPayment } from './paymentStore'
import { received } from './received'

/** Replaces the payment page of PayPal, which needs a contract, by a page of this server. */
export function paypalPage(server: Server) {
  const { route, db, documents, payments: store } = server
  /** Tells whether the document was closed, changed or paid after the page was opened, so that it no longer asks for this payment. */
  function isOutdated({ approved, charged, fee, project }: DocumentPayment, seenPaid?: string) {
    const document = documents.get(project)!
    // A sent document that the business edits is a draft again, and the client can still pay it.
    const isClosed = !!document.status && !isPayable(document)
    return !approved && (isClosed || isPaidSince(seenPaid, document) || charged - fee > store.openOn(document).balance)
  }

  route('GET paypal/:secret', 'public', ({ params, query, language, request }, reply) => {
    const payment = store.bySecret(params.secret)
    if (!payment || isOutdated(payment, query.seenPaid)) {
      return showPage(reply, language, 'PayPal', html`
<p role="alert">${translate(language, 'notCharged')}</p>
<a class="button" href="${documentPage(query.returnUrl, request)}">${translate(language, 'openDocument')}</a>`)
    }
    const { currency } = documents.get(payment.project)!
    return showPage(reply, language, 'PayPal', html`
<p>${translate(language, 'trialPayments')}</p>
<form method="post">
<button>${translate(language, 'payNow', floatToMoney(toAmount(payment.charged), findCurrency(currency)))}</button>
<button name="cancel" value="true">${translate(language, 'cancel')}</button>
</form>`)
  })
  route('POST paypal/:secret', 'public', (ctx, reply) => {
    const payment = store.bySecret(ctx.params.secret)
    const confirm = () => reply.redirect(answer(ctx), 303)
    return payment ? store.inTurn(documents.get(payment.project)!, async () => confirm) : confirm()
  })

  /** Approves or cancels a payment and returns the address of the next page. The payment counts even if the client never gets there. */
  function answer(ctx: RequestContext) {
    const { params: { secret }, query, body, request } = ctx
    const payment = store.bySecret(secret)
    const isCanceled = check(v.nullish(v.object({ cancel: v.optional(v.string()) })), body)?.cancel
    if (isCanceled || !payment || isOutdated(payment, query.seenPaid)) {
      db.run(sql`delete from payment where secret = ${secret} and not approved`)
      // An outdated payment page is shown again, and tells that nothing was charged.
      return isCanceled ? documentPage(query.returnUrl, request) : request.url
    }
    if (!payment.approved) {
      db.run(sql`update payment set code = ${newCode()}, approved = 1, paidOn = ${new Date()} where id = ${payment.id}`)
      received(server, ctx, payment)
    }
    const back = wayBack(query.returnUrl, request)
    for (const [name, value] of Object.entries({ guid: secret, PayerID: 'trial', paymentId: String(payment.id) })) back.searchParams.set(name, value)
    return back.href
  }

  /** Returns the address of the document, for a client who hasn't paid. */
  function documentPage(address: string | undefined, request: RequestContext['request']) {
    const back = wayBack(address, request)
    return wayBack(new URL(back.searchParams.get('returnUrl') ?? '/', back).href, request).href
  }
}
