import type { WorkLog } from '../../model/timesheet'
import { deepClone } from '../../model/objects'
import { handleError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast, type Events } from '../core/events'
import './calendarEvents'
import { timesheetService } from './timesheetService'

/** Opens stored hours in the popup; `done` runs after they were saved or deleted. */
export function workLogEdition(log: WorkLog, done?: () => void, options?: Events['show-work-log']['options']) {
  const change = (request: (edited: WorkLog) => Promise<unknown>) => async (edited: WorkLog) => {
    if (!edited.id) return
    await underWait(() => request(edited)).catch(handleError)
    broadcast('refresh-focused')
    broadcast('timesheet/changed')
    done?.()
  }
  broadcast('show-work-log', {
    workLog: deepClone(log), options, save: change(timesheetService.updateWorkLog), delete: change(timesheetService.deleteWorkLog),
  })
}

/** The timer that the attention list names. */
export async function workLogEditionOnId(workLogId: number | string) {
  const logs = await underWait(() => timesheetService.getWorkLog({ workLogId })).catch(() => [])
  if (logs.length === 1) workLogEdition(logs[0])
}
