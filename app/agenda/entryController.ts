import { computed, reactive } from 'vue'
import { isEditable } from '../../model/accessRights'
import { longestSpan, RepeatFrequency, type AgendaItem } from '../../model/agenda'
import { diffSec, firstOfTheMonth, isValid } from '../../model/dates/dates'
import { changedPart, deepClone } from '../../model/objects'
import { hasEnd, isPaused } from '../../model/timesheet'
import type { CalendarEntry } from '../calendar/calendarView'
import type { EntryOptions } from '../calendar/calendarEvents'
import { useNow } from '../calendar/now'
import { newWorkLog, refreshTimer } from '../calendar/workLogEdition'
import { pause, resume } from '../calendar/workTime'
import { clientService } from '../client/clientService'
import { canInvoiceWork, invoiceWork } from '../client/invoiceWork'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { retryUntilDone } from '../core/dialogs/retryUntilDone'
import { underWait } from '../core/dialogs/waits'
import { broadcast, hasListener, on } from '../core/events'
import { res } from '../core/texts/texts'
import { businessDate } from '../core/user/businessDates'
import { getUserProfile } from '../core/user/profile'
import { memberMenu } from '../team/memberMenu'
import { isSameId } from '../team/teamMembers'
import { sendAppointment } from './appointments'
import { floored, halfAnHour, stop } from './entryTimes'
import { lastReminders } from './reminders'

export interface EntryRequest {
  /** An appointment if `isAgenda`, else hours. */
  entry: CalendarEntry
  isAgenda: boolean
  options?: EntryOptions
  /**
   * Both show their errors themselves. `seen` is the entry as the user saw it before the edit. `save` may return the stored entry; `remove`
   * returns false if the user cancels.
   */
  save: (entry: CalendarEntry, seen: CalendarEntry, silent: boolean) => unknown
  remove: (entry: CalendarEntry) => unknown
  /** Loads the entry as it is stored now. */
  read?: (entry: CalendarEntry) => Promise<CalendarEntry | undefined>
}

/** Returns a copy of the entry with defaults for all missing fields. */
function complete(given: CalendarEntry, isAgenda: boolean): CalendarEntry {
  const entry = deepClone(given)
  const known = new Date(entry.startDate ?? NaN)
  const start = isValid(known) ? known : floored(new Date(), isAgenda)
  const userId = entry.userId ?? entry.impersonateUserId ?? authPersistence.getUserId()
  const sinceStart = entry.endDate ? diffSec(new Date(entry.endDate), start) : undefined
  Object.assign(entry, {
    startDate: (entry.id || isAgenda ? start : floored(start, false)).toISOString(),
    impersonateUserId: entry.impersonateUserId ?? userId,
    durationSec: entry.durationSec ?? sinceStart ?? (isAgenda ? halfAnHour : null),
  })
  if (!isAgenda) return entry
  return {
    ...entry, assignee: entry.assignee ?? (entry.assigneeGroupId ? null : userId),
    reminders: entry.reminders ?? (entry.clientId && !entry.id ? lastReminders() : null),
    frequency: entry.frequency ?? RepeatFrequency.None, repeatInterval: entry.repeatInterval ?? 1,
  }
}

/** Controller of the popup for appointments and hours. The form edits `entry`; the popup closes once that is saved. */
export function entryController({ entry: given, isAgenda, options = {}, save, remove, read }: EntryRequest, close: () => void) {
  const profile = getUserProfile()
  const now = useNow(15_000)
  const entry = reactive(complete(given, isAgenda)) as CalendarEntry
  /** The entry as the user saw it before the edit; `before` returns it with the defaults of the form. */
  let seen = given
  const before = () => complete(seen, isAgenda)
  const edits = () => changedPart(before(), entry)
  const isReadOnly = !!entry.deleted || !isEditable(isAgenda ? profile.agenda : profile.timesheet, entry, authPersistence.getUserId())

  /** Somebody else may have changed the entry meanwhile. Unsaved edits are kept. */
  on('seen-again', async () => {
    const found = entry.id && await read?.(entry).catch(() => undefined)
    if (!found) return
    const typed = edits()
    // The server compares comment and status with what the user saw before changing them.
    const { comment, status } = seen
    seen = { ...seen, ...found, ...'comment' in typed && { comment }, ...'status' in typed && { status } }
    Object.assign(entry, before(), typed)
  })

  /** What the main button does. A timer that was given an end counts as finished. */
  const mainAction = computed(() => {
    if (isReadOnly) return 'close'
    if (isAgenda || hasEnd(entry)) return 'save'
    return isPaused(entry) ? 'resume' : entry.id ? 'stop' : 'start'
  })
  const canSave = computed(() => {
    if (!isAgenda && !hasEnd(entry)) return true
    const isLong = entry.durationSec! >= (isAgenda ? 60 : 1) && entry.durationSec! <= longestSpan
    return isLong && (!entry.frequency || entry.repeatInterval! > 0)
  })

  /** Saves the entry and returns it. Returns undefined if that fails; the form then keeps everything that was typed. */
  async function store(silent = !!options.readOnlyClient, change?: (timer: CalendarEntry) => void) {
    // The defaults of a stored appointment aren't sent: a colleague may have assigned or repeated it meanwhile.
    const sent = deepClone(isAgenda && entry.id ? { ...seen, ...edits() } : entry)
    // Before the user tries again, the form may load what others have changed. `sent` doesn't have these changes.
    const known = seen
    try {
      if (!isAgenda && entry.id && !hasEnd(entry)) {
        await retryUntilDone(() => underWait(() => refreshTimer(sent, complete(known, isAgenda), change)))
      }
      return { ...sent, ...await save(sent, known, silent) as CalendarEntry | undefined }
    } catch {
      return undefined // The error has been shown already.
    }
  }
  /** Saves the entry and closes the popup. `change` gets the time of the click, as the timer is first read from the server. */
  async function storeAndClose(silent?: boolean, change?: (timer: CalendarEntry, clickedOn: Date) => void) {
    const clickedOn = new Date()
    const stored = isReadOnly ? entry : await store(silent, (timer) => change?.(timer, clickedOn))
    if (stored) close()
    return stored
  }

  /** Saves the entry without closing the popup. A new entry gets its id. */
  async function keep() {
    const stored = await store(true)
    if (!stored) return undefined
    seen = stored
    Object.assign(entry, before())
    return stored
  }

  /** Runs the main button. A timer ends at the time of the click, even if it can only be saved later, such as without a connection. */
  async function act() {
    const [action, clickedOn] = [mainAction.value, new Date()]
    const stored = await storeAndClose(undefined, action === 'stop' ? stop : action === 'resume' ? resume : undefined)
    if (!stored && action === 'stop') stop(entry, clickedOn)
    return stored
  }

  /** Returns a menu action that saves the entry, closes the popup and calls `next`. A timer keeps running, unless `change` stops it. */
  const then = (next: (stored: CalendarEntry) => unknown, change?: typeof stop) => async () => {
    const stored = await storeAndClose(true, change)
    if (stored) next(stored)
  }
  /** Hours belong to one member, not to a team. Clearing the rate loads that of the new member. */
  const members = memberMenu(isAgenda ? { profileCode: 'agenda' } : { profileCode: 'timesheet', usersOnly: true }, () => entry, ({ userId }) => {
    const rate = isSameId(userId, before().impersonateUserId) ? seen.rate : null
    Object.assign(entry, { assignee: userId, impersonateUserId: userId, rate })
  })
  /** Returns the member for a record made from this entry. If the entry belongs to a team, that is the user. */
  const memberOf = ({ assignee, assigneeGroupId, userId, impersonateUserId }: CalendarEntry) =>
    assignee ?? (assigneeGroupId ? authPersistence.getUserId() : userId ?? impersonateUserId)
  const document = ({ clientId, propertyId }: CalendarEntry) => ({ project: { clientId, propertyId } })
  const isStored = () => isAgenda && !!entry.id

  const more = [
    {
      label: res('CLIENT.AGENDAEVENT'), visible: () => !isAgenda && isEditable(profile.agenda),
      callback: then((log) => broadcast('show-agenda-event', {
        agenda: { title: '', userId: memberOf(log), clientId: log.clientId, propertyId: log.propertyId, projectId: log.projectId } as AgendaItem,
      })),
    },
    {
      label: res('QV.CREATEWORKLOG'), visible: () => isAgenda && isEditable(profile.timesheet),
      callback: then((item) => newWorkLog({
        userId: memberOf(item), clientId: item.clientId, propertyId: item.propertyId, projectId: item.projectId,
        startDate: item.startDate, durationSec: item.durationSec, comment: item.comment || item.title,
      })),
    },
    {},
    {
      label: res('QV.CREATEESTIMATE'), visible: () => isStored() && isEditable(profile.estimates) && hasListener('new-estimate'),
      callback: then((item) => broadcast('new-estimate', document(item))),
    },
    {
      label: res('QV.CREATEINVOICE'), visible: () => isStored() && isEditable(profile.invoices) && hasListener('new-invoice'),
      callback: then((item) => broadcast('new-invoice', document(item))),
    },
    {
      // Stops a running timer, so that its hours can be billed.
      label: res('INVOICE.MAKER'), visible: () => !isAgenda && canInvoiceWork(), disabled: () => !entry.id && !hasEnd(entry),
      callback: then(({ clientId, projectId, startDate }) => {
        invoiceWork({
          clientId, projectId: projectId ?? undefined, includeWorkLogs: true, startDate: firstOfTheMonth(businessDate(startDate!)),
        })
      }, stop),
    },
    {},
    {
      label: res('BD.SENDAPPOINTMENT'), visible: () => isStored() && !!entry.clientId,
      // Save first, so that the message contains the current time.
      async callback() {
        const stored = await keep()
        if (!stored) return
        await underWait(() => clientService.getClient(stored.clientId))
          .then((client) => sendAppointment(stored as AgendaItem, client), showError)
      },
    },
    {},
    { label: res('QV.DELETE'), visible: () => !!entry.id && !isReadOnly, getClass: () => ({ danger: true }), callback: drop },
  ]

  async function drop() {
    const isGone = await Promise.resolve(remove(entry)).then((answer) => answer !== false, () => false)
    if (isGone) close()
  }

  /** Saves the appointment, then sends the client a link to choose or confirm its time. The form takes over a time picked there. */
  async function sendScheduleLink() {
    const stored = await keep()
    if (stored) broadcast('send-schedule-link', {
      agenda: stored as AgendaItem,
      onChange: (time) => Object.assign(entry, { startDate: time.startDate, durationSec: time.durationSec }),
      onSend() {
        close()
        broadcast('refresh')
      },
    })
  }

  return reactive({
    entry, members, isAgenda, options, now, isReadOnly, mainAction, canSave, more, act, keep, sendScheduleLink,
    // A new entry always counts as changed: the user may believe that the timer is running, or that the appointment is made.
    isChanged: () => !isReadOnly && (!entry.id || Object.keys(edits()).length > 0),
    canPause: () => mainAction.value === 'stop',
    pause: () => storeAndClose(true, pause),
  })
}
export type EntryView = ReturnType<typeof entryController>
