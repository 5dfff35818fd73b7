import * as v from 'valibot'
import type { DateLike } from './dates/dates'
import { between, flag, id, list, moment, oneOf, optionalNumber, record, text } from './record'

/** Status of an appointment. Its label is the text AGSTATUS.<number>. */
export enum AgendaStatus { Hidden = 0, Scheduled = 1, Confirmed = 2, ToConfirm = 3, ToSchedule = 4, Canceled = 5 }
export enum RepeatFrequency { None = 0, Daily = 1, Weekly = 2, Monthly = 3, Yearly = 4 }
export enum ReminderType { FirstReminder = 0, SecondReminder = 1 }

export const longestSpan = 365 * 86_400

/** A message to the client, `offsetSec` seconds after the start of the appointment, or before it when negative. */
const reminderRecord = record({ typeId: oneOf(ReminderType), offsetSec: between(-longestSpan, longestSpan) })
export type Reminder = v.InferOutput<typeof reminderRecord>

export const agendaRecord = record({
  id, userId: id,
  startDate: moment, endDate: moment, durationSec: between(0, longestSpan),
  title: text(512), comment: text(8192), status: oneOf(AgendaStatus),
  clientId: optionalNumber, propertyId: optionalNumber, projectId: optionalNumber,
  /** The appointment is the schedule of the job in `projectId`. */
  bindToProject: flag,
  /** Who does the work: a member (`assignee`) or a team (`assigneeGroupId`). */
  assignee: id, assigneeGroupId: optionalNumber,
  frequency: oneOf(RepeatFrequency),
  /** Number of days, weeks or months between two repetitions. */
  repeatInterval: between(1, 1000),
  /** Weekdays of a weekly appointment, such as "1,3" for Monday and Wednesday. */
  repeatDays: text(16),
  /** Last day of the repetition. */
  repeatUntil: moment,
  /** The same id for all appointments of one series. */
  serieId: optionalNumber,
  reminders: list(reminderRecord),
})

/** Fields that the server adds to an appointment. */
interface Told {
  owner?: string | null
  assigneeName?: string | null
  /** Members of the assigned team, or the owners of the business when the assignee has left it. */
  assignees?: (number | string)[]
  color?: string | null
  clientName?: string | null
  projectName?: string | null
  /** Position of the property, or else of the client; `isRough` when only the town or zip code is known. */
  latitude?: number | null
  longitude?: number | null
  isRough?: boolean
  deleted?: boolean
}

type Moments = 'startDate' | 'endDate' | 'repeatUntil'

/** An appointment. */
export type AgendaItem = Omit<v.InferOutput<typeof agendaRecord>, Moments> & { [Moment in Moments]?: DateLike | null } & Told & {
  /** The member for whom the user saves the appointment. */
  impersonateUserId?: number | string | null
}

/** A member or team that the calendar shows, with the last known place. */
export interface AgendaUser {
  userId?: number | string | null
  groupId?: number | null
  userName?: string | null
  color?: string | null
  latitude?: number | null
  longitude?: number | null
  lastLocDateTime?: DateLike | null
}

export interface AgendaAnswer { items: AgendaItem[], users?: AgendaUser[] }
