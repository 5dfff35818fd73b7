import { FocusPriority, type FocusItem } from '../../model/focus'
import { duration, smartDate } from '../controls/display/dateText'
import { label, res } from '../core/texts/texts'

const { AgendaNextTodayEvents, InvoiceOverdue, WorkLogsInProgress } = FocusPriority

/** Returns the first line of an entry: the reason why it is in the list, and its title. */
export function getTitle({ status, priority, title, date, durationSec, lastPauseDate }: FocusItem) {
  if (!status) return title ?? ''
  const reason = `FOCUS.${priority ?? FocusPriority.None}` as const
  if (priority === WorkLogsInProgress && !title && date) {
    const seconds = Math.max(0, (Date.now() - new Date(lastPauseDate ?? date).getTime()) / 1000)
    return `${res(lastPauseDate ? 'TS.PAUSED' : reason)} (${duration(seconds)})`
  }
  if (priority === InvoiceOverdue && durationSec) return `${res(reason)} (${duration(durationSec)})`
  return title ? `${label(reason)} ${title}` : res(reason)
}

/** Returns the title for the app bar, which shows no date beside it: the title of an appointment includes its time. */
export function getBannerTitle(item: FocusItem) {
  const { priority, title, date, durationSec } = item
  if (priority !== AgendaNextTodayEvents) return getTitle(item)
  return `${smartDate(date, 'time')}${durationSec ? ` (${duration(durationSec)})` : ''} - ${title}`
}
