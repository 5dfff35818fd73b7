import * as v from 'valibot'
import { longestSpan } from '../agenda'
import { between, flag, id, moment, optionalNumber, oneOf, record, text } from '../record'

/** Ways to send or share a document, or something else that concerns a client. */
export enum ShareAction {
  Permalink = 1, CloneAsTemplate = 2, Share = 3, Print = 4, Freeze = 5, ClonePublic = 6, Email = 7, SMS = 8,
  /** Returns a link for a text message that the user's phone sends. */
  SMS_App = 9,
  Request = 10, RequestEmail = 11, RequestSMS = 12, PaymentReceiptEmail = 13, PaymentReceiptSMS = 14,
  ShareClientFeedEmail = 15, ShareClientFeedSMS = 16, ActivateClientHub = 17, ShareScheduleEmail = 18, ShareScheduleSMS = 19,
  /** Only checks the email address. The answer may suggest a correction. */
  EmailWithValidation = 20,
  GetPermalink = 21, SendOverdueReminderEmail = 22, SendOverdueReminderSMS = 23, RequestForProposal = 24,
  SendAppointmentToClient = 25, ShareScheduleConfirmationEmail = 26, ShareScheduleConfirmationSMS = 27,
}

export const shareRequestRecord = record({
  action: oneOf(ShareAction), id, clientId: optionalNumber, agendaId: optionalNumber, preferredStoreId: optionalNumber,
  email: text(8192), phone: text(128),
  /** The address or number is also stored with the client. */
  updateEmailPhone: flag,
  /** The time that was picked for an appointment. */
  dateTime: moment, durationSec: between(0, longestSpan),
  subject: text(998), body: text(65_535), urlLabel: text(255),
})
export type ShareRequest = v.InferOutput<typeof shareRequestRecord>
