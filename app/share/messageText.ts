import { ProjectType } from '../../model/documents/projectType'
import { dateText } from '../controls/display/dateText'
import { money } from '../controls/display/money'
import { findText, res } from '../core/texts/texts'
import type { MessageKind } from './emailTemplate'
import type { ShareOptions } from './shareOptions'

export function messageKind({ feed, schedule, appointment, payment, reminder, project }: ShareOptions): MessageKind {
  if (feed) return 'client'
  if (schedule) return appointment ? 'scheduleconf' : 'schedule'
  if (appointment) return 'appointment'
  if (payment) return payment.amount < 0 ? 'refund' : 'receipt'
  if (reminder) return 'reminder'
  if (project?.typeId === ProjectType.Form) return 'quaform'
  return project?.isInvoice ? 'invoice' : project?.isTask ? 'project' : 'estimate'
}

/** Without a name "Hi [CLIENT_NAME]," is "Hi,", "Hola, [CLIENT_NAME]:" is "Hola:" and "Job Deck for [CLIENT_NAME]" is "Job Deck". */
const withoutPlace = (text: string, place: string) =>
  text.replace(/(,| (for|from|with|pour|de|avec|chez|para|con|en))? (\[\w+\])/g, (found, _before, _word, name) => (name === place ? '' : found))

/** Puts names, amounts and dates in their places. A value that holds a later place is filled in again. */
export function fillText(text: string, { client, project, business, payment, appointment }: ShareOptions, clientName = client?.name) {
  const type = payment?.paymentType && findText(`PAYMENT.TYPE.${payment.paymentType.toUpperCase()}`)
  const date = appointment ? appointment.startDate : payment && (payment.paidOn || new Date())
  const values: [place: string, value: string | null | undefined][] = [
    ['[CLIENT_NAME]', clientName], ['[PROJECT_NAME]', project?.name], ['[BUSINESS_NAME]', business?.name],
    ['[PAYMENT]', money(payment && payment.amount < 0 ? -payment.amount : payment?.amount)], ['[PAYMENT_TYPE]', type || res('BD.UNKNOWN')],
    ['[DATE]', date ? dateText(date, 'fulldatetime', business?.timeZone) : ''],
  ]
  return values.reduce((before, [place, value]) => (value ? before : withoutPlace(before, place)).replaceAll(place, () => value ?? ''), text)
}
