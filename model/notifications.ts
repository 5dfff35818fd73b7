import type * as v from 'valibot'
import { flag, id, list, oneOf, record } from './record'

export enum NotificationLevel { None = 0, Email = 1, PushNotification = 2, EmailAndPushNotification = 3 }

export enum NotificationTopic {
  Unknown = 0, News = 1, Survey = 2, HelpAndIdeas = 3, EstimateViewed = 4, EstimateAcceptedDeclined = 5, InvoiceViewed = 6,
  PaymentReceived = 7, JobAssigned = 8, JobInProgress = 9, JobDone = 10, JobBlocked = 11, ScheduleAppointmentReceived = 12,
  EmailRejected = 13, Overdue = 14,
}

export enum TeamNotificationScope { NoNotifications = 1, UserNotifications = 2, AllTeamNotifications = 3 }

/** Which notifications a member of a business gets, and how. */
export const notificationSettings = record({
  businessId: id, userId: id,
  notificationLevel: oneOf(TeamNotificationScope),
  notifs: list(record({ typeId: oneOf(NotificationTopic), notif: oneOf(NotificationLevel) })),
  /** Turns all notifications off, and keeps the choices for later. */
  unsubscribe: flag,
})
export type NotificationSettings = v.InferOutput<typeof notificationSettings>
