import { expect, test, vi } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { switchBusiness } from '../core/http/pageBusiness'
import { getDefaultEmailTemplate, setDefaultEmailTemplate } from './emailTemplate'
import { fillText, messageKind } from './messageText'
import type { ShareOptions } from './shareOptions'

vi.mock('../core/texts/texts', async (original) => ({
  ...await original<object>(), res: (key: string) => key, findText: (key: string) => (key === 'PAYMENT.TYPE.CASH' ? 'Cash' : undefined),
}))

const cases: [ShareOptions, string][] = [
  [{}, 'estimate'], [{ project: { isInvoice: true } }, 'invoice'], [{ project: { isTask: true } }, 'project'],
  [{ project: { isInvoice: true }, reminder: true }, 'reminder'], [{ project: { typeId: 20 } }, 'quaform'],
  [{ payment: { amount: 0, paymentType: 'cash' } }, 'receipt'], [{ payment: { amount: -25, paymentType: 'cash' } }, 'refund'],
  [{ feed: true, payment: { amount: 1, paymentType: 'cash' } }, 'client'], [{ schedule: true }, 'schedule'],
  [{ schedule: true, appointment: { startDate: 0, endDate: 0 } }, 'scheduleconf'],
]
test.each(cases)('%o is a message of the kind %s', (options, kind) => expect(messageKind(options)).toBe(kind))

test('placeholders are replaced by names, amounts and dates, without interpreting what users wrote', () => {
  const options: ShareOptions = {
    client: { name: 'A $& B' } as never, project: { name: '2031' }, business: { name: 'Roy & Sons' },
    payment: { amount: -25, paymentType: 'cash', paidOn: '2026-10-14T09:05' },
  }
  const text = 'Hi [CLIENT_NAME], [PAYMENT] ([PAYMENT_TYPE]) on [DATE] for [PROJECT_NAME], [PROJECT_NAME]. [BUSINESS_NAME]'
  expect(fillText(text, options)).toBe('Hi A $& B, $25.00 (Cash) on Oct 14, 2026 9:05 AM for 2031, 2031. Roy & Sons')
  expect(['Hi [CLIENT_NAME],', 'Hola, [CLIENT_NAME]:', 'Bon de travail [PROJECT_NAME] pour [CLIENT_NAME]']
    .map((part) => fillText(part, { project: { name: '7' } }))).toEqual(['Hi,', 'Hola:', 'Bon de travail 7'])
  // Appointments use the time zone of the business, even if the sender is elsewhere.
  const visit = { startDate: '2026-03-10T14:00:00Z', endDate: 0 }
  expect(fillText('[DATE]', { business: { timeZone: 'America/Chicago' }, appointment: visit })).toBe('Mar 10, 2026 9:00 AM')
  expect(fillText('[CLIENT_NAME]|[PAYMENT_TYPE]|[DATE]', {}, 'Ann & Bob')).toBe('Ann & Bob|BD.UNKNOWN|')
})

test('a mail text is only used for the business for which it was written', () => {
  authPersistence.setEmailBodyV2('estimate', 'Stored by an older version')
  const bodyIn = (business: number) => {
    switchBusiness(business)
    return getDefaultEmailTemplate('estimate').body
  }
  expect(bodyIn(1)).toBe('Stored by an older version')
  setDefaultEmailTemplate('estimate', { body: 'Regards, Kilbride Roofs' })
  expect([bodyIn(2), bodyIn(1)]).toEqual(['Stored by an older version', 'Regards, Kilbride Roofs'])
})
