import { areSameDatesOnly } from '../../model/dates/dates'
import { changedFields, deepClone } from '../../model/objects'
import { isPaused, type WorkLog } from '../../model/timesheet'
import { handleError, showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast, type Events } from '../core/events'
import { recordOnce } from '../core/records/createOnce'
import { seenOf } from './agendaService'
import './calendarEvents'
import type { NewEntryRequest } from './calendarView'
import { timesheetService } from './timesheetService'
import { pause, resume } from './workTime'

type Options = Events['show-work-log']['options']

function changed() {
  broadcast('refresh-focused')
  broadcast('timesheet/changed')
}

/** Today a timer begins; on another day half an hour is proposed. */
export function hoursOn({ date, dateTime, startDate }: NewEntryRequest, selected = new Date()): WorkLog {
  const now = new Date()
  const start = new Date(dateTime ?? date ?? startDate ?? selected)
  if (!dateTime) start.setHours(now.getHours(), now.getMinutes(), 0, 0)
  return { startDate: start.toISOString(), ...!areSameDatesOnly(start, now) && { durationSec: 1800 } }
}

/** Opens the popup for new hours; `done` gets them once they are stored. */
export function newWorkLog(workLog: WorkLog, done?: (edited: WorkLog) => unknown, options?: Options) {
  const store = recordOnce(timesheetService.postWorkLog, timesheetService.updateWorkLog)
  async function save(edited: WorkLog) {
    await underWait(() => store(edited)).catch(handleError)
    changed()
    done?.(edited)
  }
  broadcast('show-work-log', { workLog, options, save })
}

/** Opens stored hours in the popup. */
function workLogEdition(log: WorkLog, options?: Options) {
  let stored = log
  const change = (request: (edited: WorkLog) => Promise<unknown>) => async (edited: WorkLog) => {
    if (!edited.id) return
    await underWait(() => request(edited)).catch(handleError)
    changed()
  }
  broadcast('show-work-log', {
    workLog: deepClone(log), options,
    save: change((edited) => timesheetService.updateWorkLog(edited, stored)), delete: change(timesheetService.deleteWorkLog),
    async read(edited) {
      const [found] = await timesheetService.getWorkLog({ workLogId: edited.id! })
      if (found) stored = seenOf(found, stored, edited)
      return found
    },
  })
}

const timerFields = ['startDate', 'durationSec', 'pauseDurationSec', 'lastPauseDate'] as const

/** Takes the next step of a timer from where it stands now: another device may have paused or stopped it. What was edited here stays. */
export async function stepOn<T extends WorkLog>(log: T, known: WorkLog, step?: (log: T) => void) {
  const [stored] = await timesheetService.getWorkLog({ workLogId: log.id! })
  const edited = changedFields(known, log)
  for (const field of timerFields) if (stored && !edited.includes(field)) log[field] = stored[field] as never
  step?.(log)
}

/** What a list of hours asks for: to open an entry, or to pause or resume its timer. */
export async function editWorkLog(item: WorkLog, { pauseResume = false } = {}, options?: Options) {
  if (!pauseResume) return workLogEdition(item, options)
  const log = deepClone(item)
  try {
    await underWait(async () => {
      await stepOn(log, item, isPaused(item) ? resume : pause)
      await timesheetService.updateWorkLog(log, item)
    })
  } catch (failure) {
    return showError(failure)
  }
  changed()
}

/** The timer that the attention list names. */
export async function workLogEditionOnId(workLogId: number | string) {
  const logs = await underWait(() => timesheetService.getWorkLog({ workLogId })).catch(() => [])
  if (logs.length === 1) workLogEdition(logs[0])
}
