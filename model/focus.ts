import type { DateLike } from './dates/dates'

/** Why an entry is in the attention list, the most urgent reason first. The label of the entry is the text FOCUS.<number>. */
export enum FocusPriority {
  None = 0, AgendaNextTodayEvents = 1, UnreadChatMessages = 2, EstimateSentFailed = 3, InvoiceSentFailed = 4, WorkOrderInProgress = 5,
  EstimateAccepted = 6, WorkOrderTodo = 7, InvoiceOverdue = 8, BidRequest = 9, BidAccepted = 10, WorkLogsInProgress = 11,
  EngagementP1 = 12, EngagementP2 = 13, ToOrder = 14, UnreadFeedMessages = 15, FeedMessageError = 16, SettingOnError = 17,
}

type Id = number | string | null

/** An entry of the attention list, identified by `focusType` and `id` together. */
export interface FocusItem {
  /** Kind of the entry, such as "chat-msg". It decides what the entry opens. */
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
  /** For a paused timer: when the pause began. */
  lastPauseDate?: DateLike | null
  /** The name of an icon. */
  img?: string | null
  /** For a message: its conversation. */
  userId?: Id
  userName?: string | null
  channelId?: Id
  channelName?: string | null
  clientId?: Id
  propertyId?: Id
  projectId?: Id
  /** For a document: the beginning of its address, such as "invoice". */
  type?: string | null
  /** The appointment is the schedule of a job: a click opens the job. */
  bindToProject?: boolean | null
  /** For all other entries: "url:" and the address to open, or the name of an event. */
  action?: string | null
}
