import { AgendaStatus as Agenda } from '../../../model/agenda'
import { ClientStatus as Client } from '../../../model/client'
import { ProjectStatus as Status } from '../../../model/documents/projectStatus'

/** The CSS class that marks a status, by prefix of the text keys: seen, go (in progress), stop (a problem) or done. */
const marks: Record<string, Record<string, number[]>> = {
  STATUS: {
    seen: [Status.Viewed],
    go: [Status.Accepted, Status.InProgress, Status.Bidding, Status.Bidded],
    stop: [Status.Overdue, Status.Declined, Status.Failed, Status.Blocked],
    done: [Status.Paid, Status.Invoiced, Status.Done, Status.Delivered, Status.BidRequested],
  },
  CLIENTSTATUS: {
    seen: [Client.EstimateViewed, Client.InvoiceViewed],
    go: [Client.Lead, Client.EstimateAccepted, Client.InvoiceDepositePaid, Client.WorkInProgress],
    stop: [Client.EstimateSentFailed, Client.EstimateDeclined, Client.InvoiceSentFailed, Client.InvoiceOverdue],
    done: [Client.EstimateInvoiced, Client.InvoicePaid, Client.WorkDone],
  },
  AGSTATUS: { go: [Agenda.ToSchedule], stop: [Agenda.Canceled], done: [Agenda.Confirmed] },
}
export const statusMark = (status: number, pre = 'STATUS') =>
  Object.entries(marks[pre] ?? {}).find(([, statuses]) => statuses.includes(status))?.[0] ?? 'rest'

const white = '#fdfdfd'
const olive = '#5a5a04'
const styles: Partial<Record<Status, [color: string, background: string]>> = {
  [Status.Draft]: ['gray', 'lightgray'],
  [Status.Sent]: ['#444', 'lightgray'],
  [Status.Pending]: ['#444', 'lightgray'],
  [Status.Accepted]: [olive, 'gold'],
  [Status.Bidded]: [olive, 'gold'],
  [Status.InProgress]: [olive, 'gold'],
  [Status.Bidding]: [olive, 'gold'],
  [Status.Viewed]: [olive, 'orange'],
  [Status.Declined]: [white, 'red'],
  [Status.Overdue]: [white, 'red'],
  [Status.Failed]: [white, 'red'],
  [Status.Blocked]: [white, 'red'],
  [Status.Canceled]: [white, '#444'],
  [Status.Invoiced]: [white, 'green'],
  [Status.Paid]: [white, 'green'],
  [Status.Done]: [white, 'green'],
  [Status.BidRequested]: [white, 'green'],
  [Status.Todo]: [white, 'gray'],
}

/** Returns the colours of text and background for larger parts that show a status: the edge of a job, an entry of the calendar. */
export function getStyle(status: Status) {
  const [color, background] = styles[status] ?? [white, 'darkgray']
  return { color, background }
}
