import { nextTick, reactive } from 'vue'
import { isEditable } from '../../model/accessRights'
import type { AgendaItem } from '../../model/agenda'
import { roundTime } from '../../model/dates/dates'
import { deepClone } from '../../model/objects'
import { agendaService } from '../calendar/agendaService'
import { calendarBase, takeOpened } from '../calendar/calendarBase'
import type { CalendarEntry, NewEntryRequest } from '../calendar/calendarView'
import '../calendar/calendarEvents'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast, hasListener, on } from '../core/events'
import { addressParams } from '../core/navigation/addressParams'
import { getUserProfile } from '../core/user/profile'

/** Controller of the agenda, on its screen and in the panel of the app bar. */
export function agendaController({ isPanel = false } = {}) {
  const base = calendarBase({
    title: isPanel ? undefined : 'AG.TITLE', viewKey: 'AgendaView', team: { profileCode: 'agenda' },
    views: [['map', 'VIEW.MAP'], ['daily', 'VIEW.DAILY'], ['weekly', 'VIEW.WEEKLY'], ['monthly', 'VIEW.MONTHLY'], ['list', 'VIEW.LIST']],
    load: (range) => agendaService.getAgenda(range) as Promise<{ items: CalendarEntry[] }>,
    loadTotals: (range) => agendaService.getAgenda({ ...range, noUsers: true }) as Promise<{ items: CalendarEntry[] }>,
  })
  const canNewAgenda = () => isEditable(getUserProfile().agenda) && hasListener('show-agenda-event')

  /** Opens a new appointment. If no time is given, it begins on the selected day, at the current time rounded to a quarter of an hour. */
  function newItem({ date, dateTime, userId, groupId }: NewEntryRequest = {}) {
    if (!canNewAgenda()) return
    const day = new Date(date ?? base.state.selectedDate)
    const now = new Date()
    day.setHours(now.getHours(), now.getMinutes(), 0, 0)
    // A click on the lane of a member gives the appointment to that member, also while a whole team is shown.
    const whose = userId || groupId ? { assignee: userId, groupId } : base.shown
    const agenda: AgendaItem = {
      title: '', startDate: (dateTime ?? roundTime(day)).toISOString(), assignee: whose?.assignee, assigneeGroupId: whose?.groupId,
    }
    broadcast('show-agenda-event', { agenda, onSaved: () => base.changed() })
  }

  const editItem = (item: AgendaItem) =>
    broadcast('show-agenda-event', { agenda: deepClone(item), onSaved: () => base.changed(), onDeleted: () => base.changed() })

  /** Shows the details of an appointment, from where the user can edit it. */
  const openItem = ({ id, title, clientName, clientId, propertyId, projectId }: AgendaItem) => broadcast('show-appointment', {
    focusType: 'agenda-event', id, clientId, propertyId, projectId, ...title ? { title, msg: clientName } : { title: clientName },
  })

  /** Opens the day or appointment that another screen or a link has asked for. */
  async function openLeft() {
    const { date, id, newEntry } = takeOpened()
    if (date) base.selectDate(date)
    if (newEntry) nextTick(newItem)
    if (id) await underWait(() => agendaService.getAgendaItem(id)).then(editItem, showError)
  }
  on('open-schedule', openLeft)
  openLeft()
  // Links in mails have the id of the appointment in their address.
  const { agendaId } = isPanel ? {} : addressParams()
  if (agendaId) {
    underWait(() => agendaService.getAgendaItem(agendaId)).then((item) => {
      base.selectDate(new Date(item.startDate!))
      editItem(item)
    }, showError)
  }

  return reactive({ base, canNewAgenda, newItem, openItem, editItem })
}
