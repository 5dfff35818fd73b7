import type { DateLike } from './dates/dates'

/** Why something wants a look, the most urgent first. Gives an entry its label, the text "FOCUS.n". */
export enum FocusPriority {
  None = 0, AgendaNextTodayEvents = 1, UnreadChatMessages = 2, EstimateSentFailed = 3, InvoiceSentFailed = 4, WorkOrderInProgress = 5,
  EstimateAccepted = 6, WorkOrderTodo = 7, InvoiceOverdue = 8, BidRequest = 9, BidAccepted = 10, WorkLogsInProgress = 11,
  EngagementP1 = 12, EngagementP2 = 13, ToOrder = 14, UnreadFeedMessages = 15, FeedMessageError = 16, SettingOnError = 17,
}

type Id = number | string | null

/** An entry of the attention list, named by its type and id together. */
export interface FocusItem {
  /** What the entry opens. */
  focusType: string
  id?: Id
  priority?: FocusPriority
  /** When set, the label of the priority stands before the title. */
  status?: number | null
  title?: string | null
  msg?: string | null
  date?: DateLike | null
  /** How long an appointment takes, or how long something is overdue. */
  durationSec?: number | null
  /** Of a timer: since when it pauses. */
  lastPauseDate?: DateLike | null
  /** The name of an icon. */
  img?: string | null
  /** Of a message: the conversation in which it stands. */
  userId?: Id
  userName?: string | null
  channelId?: Id
  channelName?: string | null
  clientId?: Id
  propertyId?: Id
  projectId?: Id
  /** The kind of the document, as it stands in its address. */
  type?: string | null
  /** The appointment belongs to a job, which opens in its place. */
  bindToProject?: boolean | null
  /** Of other types: "url:" and an address, or the name of an event. */
  action?: string | null
}
