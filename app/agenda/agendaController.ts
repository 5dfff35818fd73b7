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

/** The appointments of a day, a week or a month. */
export function agendaController({ isPanel = false } = {}) {
  const base = calendarBase({
    title: isPanel ? undefined : 'AG.TITLE', viewKey: 'AgendaView', team: { profileCode: 'agenda' },
    views: [['map', 'VIEW.MAP'], ['daily', 'VIEW.DAILY'], ['weekly', 'VIEW.WEEKLY'], ['monthly', 'VIEW.MONTHLY'], ['list', 'VIEW.LIST']],
    load: (range) => agendaService.getAgenda(range) as Promise<{ items: CalendarEntry[] }>,
    loadTotals: (range) => agendaService.getAgenda({ ...range, noUsers: true }) as Promise<{ items: CalendarEntry[] }>,
  })
  const canNewAgenda = () => isEditable(getUserProfile().agenda) && hasListener('show-agenda-event')

  /** On the selected day it begins at the next quarter of an hour. */
  function newItem({ date, dateTime, userId, groupId }: NewEntryRequest = {}) {
    if (!canNewAgenda()) return
    const day = new Date(date ?? base.state.selectedDate)
    const now = new Date()
    day.setHours(now.getHours(), now.getMinutes(), 0, 0)
    // Of a team's lanes each is one member's.
    const whose = userId || groupId ? { assignee: userId, groupId } : base.shown
    const agenda: AgendaItem = {
      title: '', startDate: (dateTime ?? roundTime(day)).toISOString(), assignee: whose?.assignee, assigneeGroupId: whose?.groupId,
    }
    broadcast('show-agenda-event', { agenda, onSaved: () => base.changed() })
  }

  const editItem = (item: AgendaItem) =>
    broadcast('show-agenda-event', { agenda: deepClone(item), onSaved: () => base.changed(), onDeleted: () => base.changed() })

  /** With whom and what it is about stands first; from there it is edited. */
  const openItem = ({ id, title, clientName, clientId, propertyId, projectId }: AgendaItem) => broadcast('show-appointment', {
    focusType: 'agenda-event', id, clientId, propertyId, projectId, ...title ? { title, msg: clientName } : { title: clientName },
  })

  /** What another screen or a link from outside wants to show. */
  async function openLeft() {
    const { date, id, newEntry } = takeOpened()
    if (date) base.selectDate(date)
    if (newEntry) nextTick(newItem)
    if (id) await underWait(() => agendaService.getAgendaItem(id)).then(editItem, showError)
  }
  on('open-schedule', openLeft)
  openLeft()
  // The address that mails tell.
  const { agendaId } = isPanel ? {} : addressParams()
  if (agendaId) {
    underWait(() => agendaService.getAgendaItem(agendaId)).then((item) => {
      base.selectDate(new Date(item.startDate!))
      editItem(item)
    }, showError)
  }

  return reactive({ base, canNewAgenda, newItem, openItem, editItem })
}
