import { nextTick, reactive } from 'vue'
import { isEditable } from '../../model/accessRights'
import type { WorkLog } from '../../model/timesheet'
import { calendarBase, takeOpened } from '../calendar/calendarBase'
import type { CalendarEntry, NewEntryRequest } from '../calendar/calendarView'
import { timesheetService } from '../calendar/timesheetService'
import { editWorkLog, hoursOn, newWorkLog } from '../calendar/workLogEdition'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { hasListener } from '../core/events'
import { perBusiness } from '../core/http/pageBusiness'
import { addressParams } from '../core/navigation/addressParams'
import { getUserProfile } from '../core/user/profile'

const [lastClient, lastService] = ['TimesheetLastClientId', 'TimesheetLastProductMappingId']
const numberOf = (key: string) => Number(authPersistence.getValue(key)) || null

/** Controller of the timesheet: the hours of a week, with the timer. */
export function timesheetController() {
  const base = calendarBase({
    title: 'TS.TITLE', viewKey: 'TimesheetView', team: { profileCode: 'timesheet', includeEveryone: true },
    views: [['list-daily', 'VIEW.DAILY'], ['list-weekly', 'VIEW.WEEKLY']],
    load: async (range) => ({ items: await timesheetService.getWorkLog(range) as CalendarEntry[] }),
  })
  const canNewTimesheet = () => isEditable(getUserProfile().timesheet) && hasListener('show-work-log')

  function newItem(request: NewEntryRequest = {}) {
    if (!canNewTimesheet()) return
    const workLog: WorkLog = {
      projectId: null, clientId: numberOf(perBusiness(lastClient)), productMappingId: numberOf(perBusiness(lastService)),
      ...hoursOn(request, base.state.selectedDate), impersonateUserId: request.userId ?? base.shown?.userId,
    }
    newWorkLog(workLog, (edited) => {
      if (!edited.projectId) {
        authPersistence.setValue(perBusiness(lastClient), edited.clientId)
        authPersistence.setValue(perBusiness(lastService), edited.productMappingId)
      }
    })
  }

  if (takeOpened().newEntry) nextTick(newItem)
  const { timesheetId: workLogId } = addressParams()
  if (workLogId) {
    underWait(() => timesheetService.getWorkLog({ workLogId }))
      .then(([log]) => (log ? editWorkLog(log) : showError({ status: 404 })), showError)
  }

  return reactive({ base, canNewTimesheet, newItem })
}
