import { authPersistence } from '../core/device/authPersistence'
import { findText, res } from '../core/texts/texts'

/** What a message to a client is about. Its texts are EMAIL.<KIND>.SUBJECT, .BODY and .URLLABEL. */
export type MessageKind =
  'estimate' | 'invoice' | 'project' | 'quaform' | 'receipt' | 'refund' | 'reminder' | 'client' | 'schedule' | 'scheduleconf' | 'appointment'

interface EmailTemplate { subject: string, body: string, urlLabel: string }

/**
 * The texts of a kind, with the body that the user has made their own. What is paid or given back on an estimate belongs to no invoice
 * yet: its receipt leads to the estimate. Where nothing is to be paid online, no mail offers it.
 */
export function getDefaultEmailTemplate(kind: MessageKind, { isOnEstimate = false, isPayable = true } = {}): EmailTemplate {
  const text = (part: string) => findText(`EMAIL.${kind.toUpperCase()}.${part}`) ?? ''
  const older = authPersistence.getEmailBody(kind)
  if (older) {
    // Bodies were once kept without the greeting.
    authPersistence.setEmailBodyV2(kind, res('EMAIL.WELCOME') + older)
    authPersistence.clearEmailBody(kind)
  }
  return {
    subject: text('SUBJECT'),
    body: authPersistence.getEmailBodyV2(kind) || (isOnEstimate && text('ESTIMATEBODY')) || (!isPayable && text('SEEBODY')) || text('BODY'),
    urlLabel: isOnEstimate ? res('EMAIL.ESTIMATE.URLLABEL') : text('URLLABEL'),
  }
}

export const setDefaultEmailTemplate = (kind: MessageKind, { body }: Pick<EmailTemplate, 'body'>) => authPersistence.setEmailBodyV2(kind, body)
