import type { Attachment } from './attachment'
import type { DateLike } from './dates/dates'

type Id = number | string | null

/** Kind of a chat message, a feed event or a push notification. */
export enum ChatEventType {
  ChatMsg = 0, ChatUserEntering = 1, ChatUserLeaving = 2, ChatUserChannelCreated = 3,
  AgendaPushNotification = 20, RfpPushNotification = 30,
  FeedEstimate = 100, FeedInvoice = 101, FeedPayment = 102, FeedRefund = 103, SmsReceived = 120,
}

/** Fixed user ids for support and assistant. The server maps them to its own accounts. */
export const supportUserId = '5b0d3f8e-6c1a-4e27-9a44-0f7d2c81e36b'
export const assistantUserId = 'c27e9a16-38d5-4fb0-8e63-b1a9404d75f2'

/** A message of a chat, a post of a client's feed, or a private note about a client. */
export interface ChatMessage {
  id?: Id
  msg?: string | null
  uploadGroupId?: Id
  images?: Attachment[] | null
  userId?: Id
  userName?: string | null
  /** Missing for the user's own messages in a group conversation. */
  receiverUserId?: Id
  /** Missing while the message is being sent. */
  createdOn?: DateLike | null
  readOn?: DateLike | null
  /** Why the message could not be delivered, and when the sender saw this error. */
  errorMsg?: string | null
  errorReadOn?: DateLike | null
  eventType?: ChatEventType | null
  /** Share id of the estimate or invoice, or id of the new channel. */
  eventExtraData?: string | null
  /** Status, amount and property of the estimate or invoice. */
  eventDetails?: string
}

/** A row of the list of conversations, with its last message. */
export interface Conversation {
  channelId?: Id
  channelName?: string | null
  /** The conversation is the feed of a client. */
  isFeed?: boolean
  clientId?: Id
  projectId?: Id
  /** The other person, who gets new messages. */
  userId?: Id
  userName?: string | null
  receiverUserId?: Id
  msg?: string | null
  createdOn?: DateLike | null
  readOn?: DateLike | null
  errorMsg?: string | null
}
