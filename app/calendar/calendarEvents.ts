import type { AgendaItem } from '../../model/agenda'
import type { Client } from '../../model/client'
import type { WorkLog } from '../../model/timesheet'

export interface EntryOptions {
  /** The caller decided on the job, or on the client: the form only shows it. */
  readOnlyProject?: boolean
  readOnlyClient?: boolean
}

/** `save` and `delete` answer promises: the popup closes when they have succeeded. */
interface Edited<T> {
  options?: EntryOptions
  save?: (entry: T, silent?: boolean) => unknown
  delete?: (entry: T) => unknown
  /** How it stands now. */
  read?: (entry: T) => Promise<T | undefined>
}

declare module '../core/events' {
  interface Events {
    /** Edits an appointment, a new one when it has no id. Without `save` and `delete` the popup stores it by itself. */
    'show-agenda-event': Edited<AgendaItem> & {
      agenda: AgendaItem
      onSaved?: (saved: AgendaItem) => void
      onDeleted?: () => void
      /** What is deleted with it; asked when neither is said. */
      deleteSerie?: boolean
      deleteJob?: boolean
    }
    'show-work-log': Edited<WorkLog> & { workLog: WorkLog }
    /** Asked by `question`: the appointment at the time and with the member chosen on the map of its day. */
    'show-agenda-map': { agenda: AgendaItem, answer: (moved?: AgendaItem) => void }
    /** Sends the client a link that lets them choose a time or confirm one; of a stored appointment, or to make one. */
    'send-schedule-link': {
      agenda?: AgendaItem
      client?: Client
      /** A time was picked in the preview. It is stored together with the sending. */
      onChange?: (time: Pick<AgendaItem, 'startDate' | 'durationSec'>) => void
      onSend?: () => void
      onCancel?: () => void
    }

    /** Entries were stored or deleted: day totals are read again. */
    'timesheet/changed': void
    /** Entries as they are edited now: the totals of the date slider count them so. */
    'timesheet/override': (AgendaItem | WorkLog)[]
    /** The carousel shows another member or team. */
    'team/changed': void
    /** The monthly view shows another week at its top. */
    'calendar/date/changed': Date
  }
}
