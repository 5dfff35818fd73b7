import {
  NotificationLevel, NotificationTopic, TeamNotificationScope, notificationSettings as settingsRecord, type NotificationSettings,
} from '../../model/notifications'
import { sql, type Database } from '../core/database'
import { check, forbidden, merged, notFound } from '../core/httpError'
import { isMember, isOwner } from '../core/members'
import type { MemberContext } from '../core/route'
import type { Server } from '../core/server'

const { PushNotification, EmailAndPushNotification } = NotificationLevel
const {
  EstimateViewed, EstimateAcceptedDeclined, InvoiceViewed, PaymentReceived, JobAssigned, JobInProgress, JobDone, JobBlocked, Overdue,
} = NotificationTopic

/** The default channel of each topic, until a member chooses another one. News that needs a reaction also comes by mail. */
const defaultChannels = new Map([
  [EstimateViewed, PushNotification], [EstimateAcceptedDeclined, EmailAndPushNotification], [InvoiceViewed, PushNotification],
  [PaymentReceived, EmailAndPushNotification], [JobAssigned, EmailAndPushNotification], [JobInProgress, PushNotification],
  [JobDone, EmailAndPushNotification], [JobBlocked, EmailAndPushNotification], [Overdue, PushNotification],
] as const)
/** The topics for which members can choose a channel. */
export type Topic = Parameters<typeof defaultChannels.get>[0]

/** A user in one of their businesses. */
export interface Member { workspace: number, user: number }

const storedSettings = (db: Database, { workspace, user }: Member) =>
  db.get<{ settings: string }>(sql`select settings from notification where workspace = ${workspace} and user = ${user}`)?.settings ?? '{}'

/** Returns the notification settings of a member, with the defaults for what they haven't chosen. */
export function notificationSettingsOf(db: Database, member: Member): NotificationSettings {
  const { workspace, user } = member
  const { notifs, ...stored }: NotificationSettings = JSON.parse(storedSettings(db, member))
  const chosen = (topic: Topic) => notifs?.find(({ typeId }) => typeId === topic)?.notif
  return {
    notificationLevel: TeamNotificationScope.UserNotifications, unsubscribe: false, ...stored, businessId: workspace, userId: user,
    notifs: [...defaultChannels].map(([typeId, channel]) => ({ typeId, notif: chosen(typeId) ?? channel })),
  }
}

/** Adds the routes for the notification settings of each member of a business. */
export function notificationSettings({ route, db }: Server) {
  db.run(sql`create table if not exists notification (
    workspace integer not null references workspace, user integer not null references user, settings text not null,
    primary key (workspace, user)) without rowid`)

  /** Returns the member in question: the caller, or another member of a business that the caller owns. */
  function memberOf({ caller }: MemberContext, { businessId, userId }: { businessId?: unknown, userId?: unknown }): Member {
    const member = { workspace: Number(businessId) || caller.workspace, user: Number(userId) || caller.user }
    if (member.user !== caller.user && !isOwner(db, member.workspace, caller.user)) throw forbidden()
    if (!isMember(db, member.workspace, member.user)) throw notFound()
    return member
  }

  route('GET profilenotif', 'user', (ctx) => notificationSettingsOf(db, memberOf(ctx, ctx.query)))
  route('PUT profilenotif', 'account', (ctx) => {
    const { businessId, userId, ...settings } = check(settingsRecord, ctx.body)
    const member = memberOf(ctx, { businessId, userId })
    const stored = storedSettings(db, member)
    const sent = settings.notifs ?? []
    // Topics that the request doesn't name keep their settings, which another page may have changed.
    const others = (JSON.parse(stored) as NotificationSettings).notifs ?? []
    const notifs = [...sent, ...others.filter(({ typeId }) => !sent.some((setting) => setting.typeId === typeId))]
    db.run(sql`insert or replace into notification values (${member.workspace}, ${member.user}, ${merged(stored, { ...settings, notifs })})`)
    return notificationSettingsOf(db, member)
  })
}
