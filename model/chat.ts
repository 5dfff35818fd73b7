import type { Attachment } from './attachment'
import type { DateLike } from './dates/dates'

type Id = number | string | null

/** What a message tells. Push messages have a type of this list, too. */
export enum ChatEventType {
  ChatMsg = 0, ChatUserEntering = 1, ChatUserLeaving = 2, ChatUserChannelCreated = 3,
  AgendaPushNotification = 20, RfpPushNotification = 30,
  FeedEstimate = 100, FeedInvoice = 101, FeedPayment = 102, FeedRefund = 103, SmsReceived = 120,
}

/** The names under which everybody knows the accounts of support and assistant, whichever accounts of the server these are. */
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
  /** Nobody, for the own messages to several people. */
  receiverUserId?: Id
  /** Missing while it is being sent. */
  createdOn?: DateLike | null
  readOn?: DateLike | null
  /** Why it could not be delivered, and when the sender saw that. */
  errorMsg?: string | null
  errorReadOn?: DateLike | null
  eventType?: ChatEventType | null
  /** Of estimates and invoices the share id, of a new channel its id. */
  eventExtraData?: string | null
}

/** A row of the list of conversations, with its last message. */
export interface Conversation {
  channelId?: Id
  channelName?: string | null
  /** It is the feed of the client. */
  isFeed?: boolean
  clientId?: Id
  projectId?: Id
  /** The other one, to whom a new message goes. */
  userId?: Id
  userName?: string | null
  receiverUserId?: Id
  msg?: string | null
  createdOn?: DateLike | null
  readOn?: DateLike | null
  errorMsg?: string | null
}
