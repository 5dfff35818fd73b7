import type { AgendaItem, AgendaUser } from '../../model/agenda'
import type { Availabilities } from '../../model/schedule'
import type { TimesheetDay, WorkLog } from '../../model/timesheet'
import type { TeamMenuItem } from '../team/memberMenu'

/** What stands in a calendar. */
export type CalendarEntry = Omit<AgendaItem, 'status'> & Omit<WorkLog, 'status'> & { status?: number | null }

/** What a screen is asked for: an entry on a day, at a time of a member, or from now on. */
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

/** What the views are given. The screen loads the entries, and owns the selected day and the shown member. */
export interface CalendarProps {
  view: ViewId
  /** The entries as a list, and the same day by day. */
  model?: CalendarEntry[]
  timesheet?: TimesheetDay<CalendarEntry>[]
  /** For the weeks that the monthly view shows. */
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
  total?: { totalWeekSec: number }
  /** The free hours of the week, which the calendar asks for by itself. */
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
  /** The entries that could not be loaded are asked for again. */
  retry: []
}
