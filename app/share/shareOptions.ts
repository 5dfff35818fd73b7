import type { AgendaItem } from '../../model/agenda'
import type { Showroom } from '../../model/business'
import type { Client } from '../../model/client'
import type { Payment } from '../../model/documents/payment'
import type { Project } from '../../model/documents/project'

/** The message that the panel passes on to be sent. */
export interface ShareMessage {
  clientId?: Client['id']
  email: { email: string, subject: string, body: string, urlLabel: string }
  sms: { phone: string, body: string }
  /** Stores the address or number as the client's own. False if contacts of the client are recipients, too. */
  updateEmailPhone: boolean
}

/** Options of the share panel: it sends a message to a client, or shows the link of a document. */
export interface ShareOptions {
  project?: Project
  client?: Client
  /** The business that signs the message. */
  business?: Showroom
  /** Sends a receipt for this payment, or for a refund if the amount is negative. */
  payment?: Payment
  /** Sends a reminder for an overdue invoice. */
  reminder?: boolean
  /** Replaces the client's own address. */
  email?: string
  showPermalink?: boolean
  showEmail?: boolean
  /** Other subjects: the client's feed, a calendar where the client can book a time, or an appointment. */
  feed?: boolean
  schedule?: boolean
  appointment?: AgendaItem
  closeCallback?: () => void
  /** Called before anything is sent; calls `send` to continue. */
  beforeSend?: (send: () => void) => void
  /** Send the message; without them, the document screen sends it. The panel closes after success, otherwise it shows the error. */
  sendEmail?: (message: ShareMessage) => Promise<unknown>
  sendSms?: (message: ShareMessage) => Promise<unknown>
}

declare module '../core/events' {
  interface Events { 'show-share': ShareOptions }
}
