import type { AgendaItem } from '../../model/agenda'
import type { Showroom } from '../../model/business'
import type { Client } from '../../model/client'
import type { Payment } from '../../model/documents/payment'
import type { Project } from '../../model/documents/project'

/** What the panel hands over to be sent. */
export interface ShareMessage {
  clientId?: Client['id']
  email: { email: string, subject: string, body: string, urlLabel: string }
  sms: { phone: string, body: string }
  /** The address or number becomes the client's own; not when their contacts get the message, too. */
  updateEmailPhone: boolean
}

/** What the share panel offers: a message to a client, or the link of a document. */
export interface ShareOptions {
  project?: Project
  client?: Client
  /** Signs the message. */
  business?: Showroom
  /** Makes the message a receipt, for a refund with a negative amount. */
  payment?: Payment
  /** The invoice is overdue. */
  reminder?: boolean
  /** In place of the client's own address. */
  email?: string
  showPermalink?: boolean
  showEmail?: boolean
  /** The link leads to the client's feed, to a calendar to book in, or tells of an appointment. */
  feed?: boolean
  schedule?: boolean
  appointment?: AgendaItem
  closeCallback?: () => void
  /** Runs before anything is sent, and calls `send` to go on. */
  beforeSend?: (send: () => void) => void
  /** Send in place of the document screen. The panel closes when they have succeeded, and shows why they failed. */
  sendEmail?: (message: ShareMessage) => Promise<unknown>
  sendSms?: (message: ShareMessage) => Promise<unknown>
}

declare module '../core/events' {
  interface Events { 'show-share': ShareOptions }
}
