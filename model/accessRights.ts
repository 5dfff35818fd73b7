/** What a member of a business may see and change in one section. A section without a value gives full rights. */
export enum AccessRight { UserOnly = 0, MyTeam = 1, Hidden = 2, ViewAll = 3, ReadOnly = 4 }

export enum TeamRole { Employee = 0, Owner = 1, Client = 2, Accountant = 3, Sales = 4, Helper = 5, Admin = 6 }

export enum NotificationLevel { None = 0, Email = 1, PushNotification = 2, EmailAndPushNotification = 3 }

export enum NotificationTopic {
  Unknown = 0, News = 1, Survey = 2, HelpAndIdeas = 3, EstimateViewed = 4, EstimateAcceptedDeclined = 5, InvoiceViewed = 6,
  PaymentReceived = 7, JobAssigned = 8, JobInProgress = 9, JobDone = 10, JobBlocked = 11, ScheduleAppointmentReceived = 12,
  EmailRejected = 13, Overdue = 14,
}

export enum TeamNotificationScope { NoNotifications = 1, UserNotifications = 2, AllTeamNotifications = 3 }

type Right = AccessRight | null | undefined
const isAbsent = (right: Right) => right === null || right === undefined

export const isVisible = (right: Right) => isAbsent(right) || right !== AccessRight.Hidden

/** Whether the user may change a record; ViewAll allows their own and those without an owner. */
export function isEditable(right: Right, record?: { userId?: unknown } | null, userId?: unknown) {
  if (right === AccessRight.ViewAll) return !record?.userId || String(record.userId) === String(userId)
  return isAbsent(right) || right === AccessRight.UserOnly || right === AccessRight.MyTeam
}

export const isUserOnly = (right: Right) => isAbsent(right) || right === AccessRight.UserOnly
export const isMyTeam = (right: Right) => right === AccessRight.MyTeam
