import { AgendaStatus, type AgendaItem } from '../../model/agenda'
import type { FocusItem } from '../../model/focus'
import type { WorkLog } from '../../model/timesheet'
import { agendaService, seenOf } from '../calendar/agendaService'
import type { CalendarEntry } from '../calendar/calendarView'
import { clientService } from '../client/clientService'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { handleError, showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import type { Events } from '../core/events'
import { statusMeanwhile } from '../core/http/answer'
import { changeAllTheSame } from '../core/records/changeAllTheSame'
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
    save: (log, silent) => save?.(log as WorkLog, silent), remove: (log) => remove?.(log as WorkLog),
    read: async (log) => await read?.(log as WorkLog) as CalendarEntry | undefined,
  })
}

/** Callers that don't store appointments by themselves hear what became of them. */
export function showAgendaEvent({ agenda, options, onSaved, onDeleted, deleteSerie, deleteJob, ...own }: Events['show-agenda-event']) {
  const create = recordOnce(agendaService.postAgenda, agendaService.updateAgenda)
  let stored = agenda

  const store = (item: AgendaItem) => underWait(() => (item.id ? agendaService.updateAgenda(item, stored) : create(item)))
  /** Somebody else has changed its status: that one stays, unless the user wants to change it, too. */
  async function goOnFrom(failure: unknown, item: AgendaItem) {
    const status = statusMeanwhile(failure)
    if (status === undefined) throw failure
    stored = { ...stored, status }
    return store(await changeAllTheSame(status, 'AGSTATUS') ? item : { ...item, status })
  }
  async function save(item: AgendaItem, silent?: boolean) {
    const saved = await store(item).catch((failure) => goOnFrom(failure, item)).catch(handleError)
    stored = saved
    onSaved?.(saved)
    // Of one that is off or waits for a time, nobody writes that it was set.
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

  async function read(item: AgendaItem) {
    const found = await agendaService.getAgendaItem(item.id!)
    stored = seenOf(found, stored, item)
    return found
  }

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
    save: (item, silent) => (own.save ?? save)(item as AgendaItem, silent), remove: (item) => (own.delete ?? remove)(item as AgendaItem),
    read: async (item) => await (own.read ?? read)(item as AgendaItem) as CalendarEntry | undefined,
  })
}

/** Opened from the attention list. */
export const showAppointment = (item: FocusItem) => askDialog<void>(AppointmentDetails, { title: res('AG.EVENT'), props: { item }, closeLabel: 'QV.CLOSE' })
