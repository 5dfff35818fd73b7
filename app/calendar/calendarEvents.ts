import type { AgendaItem } from '../../model/agenda'
import type { Client } from '../../model/client'
import type { WorkLog } from '../../model/timesheet'

export interface EntryOptions {
  /** The job is fixed by the caller: the form shows it, but the user can't change it. */
  readOnlyProject?: boolean
  /** The client is fixed by the caller: the form doesn't show the client. */
  readOnlyClient?: boolean
}

/** `save` and `delete` return promises: the popup closes once they have succeeded. */
interface Edited<T> {
  options?: EntryOptions
  /** `seen` is the entry as the user saw it before the edit. */
  save?: (entry: T, seen?: T, silent?: boolean) => unknown
  delete?: (entry: T) => unknown
  /** Loads the entry as it is stored now. */
  read?: (entry: T) => Promise<T | undefined>
}

declare module '../core/events' {
  interface Events {
    /** Opens an appointment in a popup, a new one if it has no id. Without `save` and `delete`, the popup saves and deletes it itself. */
    'show-agenda-event': Edited<AgendaItem> & {
      agenda: AgendaItem
      onSaved?: (saved: AgendaItem) => void
      onDeleted?: () => void
      /** What to delete along with the appointment. If neither is set, the user is asked. */
      deleteSerie?: boolean
      deleteJob?: boolean
    }
    'show-work-log': Edited<WorkLog> & { workLog: WorkLog }
    /** Sent by `question`: lets the user choose time and member of an appointment on the map of its day. */
    'show-agenda-map': { agenda: AgendaItem, answer: (moved?: AgendaItem) => void }
    /** Sends the client a link to choose or confirm the time of an appointment: of `agenda`, else of a new one. */
    'send-schedule-link': {
      agenda?: AgendaItem
      client?: Client
      /** Called after sending, if the user has picked a time in the preview. The server has already saved that time. */
      onChange?: (time: Pick<AgendaItem, 'startDate' | 'durationSec'>) => void
      onSend?: () => void
      onCancel?: () => void
    }

    /** Entries were saved or deleted: calendars and day totals load again. */
    'timesheet/changed': void
    /** Entries that are being edited: the totals of the week strip count them with their unsaved times. */
    'timesheet/override': (AgendaItem | WorkLog)[]
    /** The carousel shows another member or team. */
    'team/changed': void
    /** The monthly view was moved to other weeks; the date is the selected day there. */
    'calendar/date/changed': Date
  }
}
