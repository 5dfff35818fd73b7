import { authPersistence } from '../core/device/authPersistence'
import { perBusiness } from '../core/http/pageBusiness'
import { findText, res } from '../core/texts/texts'

/** The kinds of messages to a client. Their texts are EMAIL.<KIND>.SUBJECT, .BODY and .URLLABEL. */
export type MessageKind =
  'estimate' | 'invoice' | 'project' | 'quaform' | 'receipt' | 'refund' | 'reminder' | 'client' | 'schedule' | 'scheduleconf' | 'appointment'

interface EmailTemplate { subject: string, body: string, urlLabel: string }

/** The text names the business, so each has its own. Older versions have stored one text, which counts until a business gets its own. */
const keyOf = (kind: MessageKind) => perBusiness(`EmailBody-v2-${kind}`)
const savedBody = (kind: MessageKind): string | null => authPersistence.getValue(keyOf(kind)) ?? authPersistence.getEmailBodyV2(kind)

/**
 * Returns the texts for a kind of message; a body saved by the user takes precedence. The receipt for a payment on an estimate links to the
 * estimate, because there is no invoice yet. Only documents that can be paid online mention online payment.
 */
export function getDefaultEmailTemplate(kind: MessageKind, { isOnEstimate = false, isPayable = true } = {}): EmailTemplate {
  const text = (part: string) => findText(`EMAIL.${kind.toUpperCase()}.${part}`) ?? ''
  const older = authPersistence.getValue(`EmailBody-${kind}`)
  if (older) {
    // Bodies in the old format have no greeting: it is added once.
    authPersistence.setEmailBodyV2(kind, res('EMAIL.WELCOME') + older)
    authPersistence.setValue(`EmailBody-${kind}`, null)
  }
  return {
    subject: text('SUBJECT'),
    body: savedBody(kind) || (isOnEstimate && text('ESTIMATEBODY')) || (!isPayable && text('SEEBODY')) || text('BODY'),
    urlLabel: isOnEstimate ? res('EMAIL.ESTIMATE.URLLABEL') : text('URLLABEL'),
  }
}

export const setDefaultEmailTemplate = (kind: MessageKind, { body }: Pick<EmailTemplate, 'body'>) => authPersistence.setValue(keyOf(kind), body)
