import { areSameDatesOnly } from '../../model/dates/dates'
import { changedFields, deepClone } from '../../model/objects'
import { isPaused, type WorkLog } from '../../model/timesheet'
import { handleError, showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast, type Events } from '../core/events'
import { recordOnce } from '../core/records/createOnce'
import './calendarEvents'
import type { NewEntryRequest } from './calendarView'
import { timesheetService } from './timesheetService'
import { pause, resume } from './workTime'

type Options = Events['show-work-log']['options']

function changed() {
  broadcast('refresh-focused')
  broadcast('timesheet/changed')
}

/** Returns new hours: today a timer without an end, on any other day half an hour. */
export function hoursOn({ date, dateTime, startDate }: NewEntryRequest, selected = new Date()): WorkLog {
  const now = new Date()
  const start = new Date(dateTime ?? date ?? startDate ?? selected)
  if (!dateTime) start.setHours(now.getHours(), now.getMinutes(), 0, 0)
  return { startDate: start.toISOString(), ...!areSameDatesOnly(start, now) && { durationSec: 1800 } }
}

/** Opens the popup for new hours; `done` is called once they are saved. */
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
  const change = (request: (edited: WorkLog, seen?: WorkLog) => Promise<unknown>) => async (edited: WorkLog, seen?: WorkLog) => {
    if (!edited.id) return
    await underWait(() => request(edited, seen)).catch(handleError)
    changed()
  }
  broadcast('show-work-log', {
    workLog: deepClone(log), options,
    save: change(timesheetService.updateWorkLog), delete: change(timesheetService.deleteWorkLog),
    read: async ({ id }) => (await timesheetService.getWorkLog({ workLogId: id! })).at(0),
  })
}

const timerFields = ['startDate', 'durationSec', 'pauseDurationSec', 'lastPauseDate'] as const

/** Loads the stored state of a timer, which another device may have changed, and then calls `change` on it. Keeps what was edited here. */
export async function refreshTimer<T extends WorkLog>(log: T, known: WorkLog, change?: (log: T) => void) {
  const [stored] = await timesheetService.getWorkLog({ workLogId: log.id! })
  const edited = changedFields(known, log)
  for (const field of timerFields) if (stored && !edited.includes(field)) log[field] = stored[field] as never
  change?.(log)
}

/** Opens hours in the popup or, with `pauseResume`, pauses or resumes their timer. */
export async function editWorkLog(item: WorkLog, { pauseResume = false } = {}, options?: Options) {
  if (!pauseResume) return workLogEdition(item, options)
  // The time of the click counts, also if it can only be saved later, such as without a connection.
  const clickedOn = new Date()
  const store = (): Promise<void> => underWait(async () => {
    const log = deepClone(item)
    await refreshTimer(log, item, (timer) => { (isPaused(item) ? resume : pause)(timer, clickedOn) })
    await timesheetService.updateWorkLog(log, item)
  }).then(changed, (failure) => { showError(failure, { retry: store }) })
  await store()
}

/** Opens the timer that the attention list names. */
export async function workLogEditionOnId(workLogId: number | string) {
  const logs = await underWait(() => timesheetService.getWorkLog({ workLogId })).catch(() => [])
  if (logs.length === 1) workLogEdition(logs[0])
}
