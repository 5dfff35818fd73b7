import type * as v from 'valibot'
import { NotificationLevel, NotificationTopic, TeamNotificationScope } from './accessRights'
import { flag, id, list, oneOf, record } from './record'

/** What a member of a business wants to be told, and how. */
export const notificationSettings = record({
  businessId: id, userId: id,
  notificationLevel: oneOf(TeamNotificationScope),
  notifs: list(record({ typeId: oneOf(NotificationTopic), notif: oneOf(NotificationLevel) })),
  /** Nothing at all; the choices stay for later. */
  unsubscribe: flag,
})
export type NotificationSettings = v.InferOutput<typeof notificationSettings>
