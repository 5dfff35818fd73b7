import { AgendaStatus, type AgendaItem } from '../../model/agenda'
import type { FocusItem } from '../../model/focus'
import type { WorkLog } from '../../model/timesheet'
import { agendaService } from '../calendar/agendaService'
import type { CalendarEntry } from '../calendar/calendarView'
import { clientService } from '../client/clientService'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { handleError, showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import type { Events } from '../core/events'
import { statusMeanwhile } from '../core/http/response'
import { confirmOverwrite } from '../core/records/confirmOverwrite'
import { recordOnce } from '../core/records/createOnce'
import { res, type TextKey } from '../core/texts/texts'
import { askWhatToDelete, offerToSend } from './appointments'
import AppointmentDetails from './AppointmentDetails.vue'
import type { EntryRequest } from './entryController'
import EntryPopup from './EntryPopup.vue'

const { Canceled, ToSchedule } = AgendaStatus

const show = (title: TextKey, request: EntryRequest) =>
  askDialog<void>(EntryPopup, { title: res(title), props: { request }, extraClasses: 'entry-popup' })
    .then(() => analyticsService.sendEvent('close-agenda-event'))

export function showWorkLog({ workLog, options, save, delete: remove, read }: Events['show-work-log']) {
  show('TS.WORKLOG', {
    entry: workLog as CalendarEntry, isAgenda: false, options,
    save: (log, seen) => save?.(log as WorkLog, seen as WorkLog), remove: (log) => remove?.(log as WorkLog),
    read: async (log) => await read?.(log as WorkLog) as CalendarEntry | undefined,
  })
}

/** Opens an appointment in the popup. Callers pass their own `save` and `delete`, or hear of the result by `onSaved` and `onDeleted`. */
export function showAgendaEvent({ agenda, options, onSaved, onDeleted, deleteSerie, deleteJob, ...own }: Events['show-agenda-event']) {
  const create = recordOnce(agendaService.postAgenda, agendaService.updateAgenda)
  const store = (item: AgendaItem, seen: AgendaItem) => underWait(() => (item.id ? agendaService.updateAgenda(item, seen) : create(item)))
  /** Saves again if somebody else has changed the status meanwhile. Their status stays, unless the user decides to change it. */
  async function goOnFrom(failure: unknown, item: AgendaItem, seen: AgendaItem) {
    const status = statusMeanwhile(failure)
    if (status === undefined) throw failure
    return store(await confirmOverwrite(status, 'AGSTATUS') ? item : { ...item, status }, { ...seen, status })
  }
  async function save(item: AgendaItem, seen: AgendaItem, silent?: boolean) {
    const saved = await store(item, seen).catch((failure) => goOnFrom(failure, item, seen)).catch(handleError)
    onSaved?.(saved)
    // Clients aren't told about an appointment that is canceled or still has no time.
    if (!silent && saved.clientId && ![Canceled, ToSchedule].includes(saved.status!)) offer(saved)
    return saved
  }
  async function offer(item: AgendaItem) {
    try {
      const client = await underWait(() => clientService.getClient(item.clientId))
      if (client.email || client.tel1) await offerToSend(item, client)
    } catch (failure) {
      showError(failure)
    }
  }

  const read = ({ id }: AgendaItem) => agendaService.getAgendaItem(id!)

  async function remove(item: AgendaItem) {
    const isKnown = deleteSerie !== undefined || deleteJob !== undefined
    const what = isKnown ? { serie: deleteSerie, job: deleteJob } : await askWhatToDelete(item)
    if (!what) return false
    await underWait(() => agendaService.deleteAgenda(item, what.serie, what.job)).catch(handleError)
    onDeleted?.()
  }

  analyticsService.sendEvent('show-agenda-event')
  show('AG.EVENT', {
    entry: agenda as CalendarEntry, isAgenda: true, options,
    save: (item, seen, silent) => (own.save ?? save)(item as AgendaItem, seen as AgendaItem, silent),
    remove: (item) => (own.delete ?? remove)(item as AgendaItem),
    read: async (item) => await (own.read ?? read)(item as AgendaItem) as CalendarEntry | undefined,
  })
}

/** Shows the details of an appointment, for the attention list and the agenda. */
export const showAppointment = (item: FocusItem) => askDialog<void>(AppointmentDetails, { title: res('AG.EVENT'), props: { item }, closeLabel: 'QV.CLOSE' })
