/** What POST "share" is asked to do. */
export enum ShareAction {
  Permalink = 1, CloneAsTemplate = 2, Share = 3, Print = 4, Freeze = 5, ClonePublic = 6, Email = 7, SMS = 8, SMS_App = 9, Request = 10,
  RequestEmail = 11, RequestSMS = 12, PaymentReceiptEmail = 13, PaymentReceiptSMS = 14, ShareClientFeedEmail = 15,
  ShareClientFeedSMS = 16, ActivateClientHub = 17, ShareScheduleEmail = 18, ShareScheduleSMS = 19, EmailWithValidation = 20,
  GetPermalink = 21, SendOverdueReminderEmail = 22, SendOverdueReminderSMS = 23, RequestForProposal = 24, SendAppointmentToClient = 25,
  ShareScheduleConfirmationEmail = 26, ShareScheduleConfirmationSMS = 27,
}
