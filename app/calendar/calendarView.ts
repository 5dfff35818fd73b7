import type { AgendaItem, AgendaUser } from '../../model/agenda'
import type { Availabilities } from '../../model/schedule'
import type { TimesheetDay, WorkLog } from '../../model/timesheet'
import type { TeamMenuItem } from '../team/memberMenu'

/** An entry of a calendar: an appointment or hours worked. */
export type CalendarEntry = Omit<AgendaItem, 'status'> & Omit<WorkLog, 'status'> & { status?: number | null }

/** Asks the screen for a new entry: on a day (`date`), at a time of a member (`dateTime`), or from now on (`startDate`). */
export interface NewEntryRequest { date?: Date, dateTime?: Date, startDate?: Date, userId?: AgendaUser['userId'], groupId?: number | null }

/** The member or team whose calendar is shown. */
export interface ShownMember {
  userId?: number | string | null
  assignee?: number | string | null
  groupId?: number | null
  assigneeGroupId?: number | null
  isAGroup?: boolean | null
  userName?: string | null
}

export type ViewId = 'map' | 'daily' | 'weekly' | 'monthly' | 'gantt' | 'list' | 'list-daily' | 'list-weekly' | 'list-noscroll'

/** The props of all views. The screen loads the entries, and owns the selected day and the shown member. */
export interface CalendarProps {
  view: ViewId
  /** The entries as a list; `timesheet` holds the same entries day by day. */
  model?: CalendarEntry[]
  timesheet?: TimesheetDay<CalendarEntry>[]
  /** Loads the weeks that the monthly view shows. */
  fetchTimesheet?: (start: Date, end: Date) => Promise<TimesheetDay<CalendarEntry>[]>
  modelUsers?: AgendaUser[]
  /** The members and teams to choose from. */
  team?: TeamMenuItem[]
  impersonate?: ShownMember
  userId?: number | string | null
  date: Date
  /** Why the entries could not be loaded, shown in their place. */
  emptyMsg?: string
  isTimesheet?: boolean
  /** The free hours of the week, which Calendar.vue loads itself. */
  availabilities?: Availabilities
  /** The appointment that is being placed on the map view. */
  editItem?: AgendaItem
}

export interface CalendarEvents {
  newItem: [request: NewEntryRequest]
  item: [item: CalendarEntry, options?: { pauseResume: boolean }]
  date: [date: Date]
  change: [start: Date, end: Date]
  team: [item: TeamMenuItem]
  editItem: [item: AgendaItem]
  /** The user wants to load the entries again after a failure. */
  retry: []
}
