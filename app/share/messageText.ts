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

/**
 * Removes a placeholder without a value, and the word before it. Without a name, "Hi [CLIENT_NAME]," becomes "Hi,", "Hola, [CLIENT_NAME]:"
 * becomes "Hola:", and "Job Deck for [CLIENT_NAME]" becomes "Job Deck".
 */
const withoutPlace = (text: string, place: string) =>
  text.replace(/(,| (for|from|with|pour|de|avec|chez|para|con|en))? (\[\w+\])/g, (found, _before, _word, name) => (name === place ? '' : found))

/** Replaces the placeholders by names, amounts and dates. A value can itself contain placeholders further down the list. */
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
