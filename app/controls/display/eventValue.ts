import { isVisible } from '../../../model/accessRights'
import type { Section } from '../../../model/user'
import { broadcast } from '../../core/events'
import { findText, res, type TextKey } from '../../core/texts/texts'
import { getUserProfile } from '../../core/user/profile'
import { money } from './money'

interface EventValue { text: string, href?: string, open?: () => void }

type Linked = [path: string, name: TextKey, right: Section]
const estimate: Linked = ['estimate', 'EVENTVALUE.ESTIMATE', 'estimates']
const invoice: Linked = ['invoice', 'EVENTVALUE.INVOICE', 'invoices']
const documents: Record<number, Linked> = {
  1007: estimate, 1009: estimate, 1019: estimate, 1008: invoice, 1010: invoice, 1020: invoice,
  1011: ['lead-preview', 'EVENTVALUE.LEAD', 'rfps'],
}
const addresses: Record<number, string> = { 1001: 'mailto:', 1006: 'mailto:', 1017: 'tel:', 1018: 'tel:' }
const names = [3001, 3003, 1026, 1036, 1037, 1038, 1039, 1064, 1065]

const statuses = [1003, 1004, 1005, 1022, 1023, 1024, 1027, 1028, 1029, 1030, 1032, 1041, 1042, 1043, 1044]

/** Returns the text for a payment in the history, which is stored as CASH,120.50. */
export function paymentText(value: string) {
  const [type, amount] = value.split(',')
  if (!type || amount === undefined) return ''
  return `${money(Number(amount.replace(/[\s$]/g, '')) || 0)} ${findText(`PAYMENT.TYPE.${type.toUpperCase()}`) ?? ''}`.trim()
}

/** Returns what an event of a document refers to, such as a recipient or an estimate. Undefined if its value is not meant for users. */
export function eventValue(code: number, value: string | null | undefined): EventValue | undefined {
  if (!value) return undefined
  if (code in addresses) {
    // A request that was sent to a chosen business names that business instead of its email address.
    const isAddress = addresses[code] === 'tel:' || value.includes('@')
    return { text: value, ...isAddress && { href: addresses[code] + value } }
  }
  if (code in documents) {
    const [path, name, right] = documents[code]
    // No link if the user may not see such documents.
    return { text: res(name), ...isVisible(getUserProfile()[right]) && { href: `/${path}/${value}` } }
  }
  if (code >= 10000 && code <= 10005) return { text: paymentText(value), open: () => broadcast('open-payments') }
  if (statuses.includes(code)) return { text: `(${value})` }
  return names.includes(code) ? { text: value } : undefined
}
