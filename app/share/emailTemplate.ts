import { authPersistence } from '../core/device/authPersistence'
import { findText, res } from '../core/texts/texts'

/** The kinds of messages to a client. Their texts are EMAIL.<KIND>.SUBJECT, .BODY and .URLLABEL. */
export type MessageKind =
  'estimate' | 'invoice' | 'project' | 'quaform' | 'receipt' | 'refund' | 'reminder' | 'client' | 'schedule' | 'scheduleconf' | 'appointment'

interface EmailTemplate { subject: string, body: string, urlLabel: string }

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
    body: authPersistence.getEmailBodyV2(kind) || (isOnEstimate && text('ESTIMATEBODY')) || (!isPayable && text('SEEBODY')) || text('BODY'),
    urlLabel: isOnEstimate ? res('EMAIL.ESTIMATE.URLLABEL') : text('URLLABEL'),
  }
}

export const setDefaultEmailTemplate = (kind: MessageKind, { body }: Pick<EmailTemplate, 'body'>) => authPersistence.setEmailBodyV2(kind, body)
