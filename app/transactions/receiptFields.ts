import { momentAt } from '../../model/dates/moments'
import type { Expense, ReceiptAnalysis } from '../../model/transactions'
import { getUserProfile } from '../core/user/profile'

const noonOf = (day: string) => momentAt(new Date(`${day}T12:00`), getUserProfile().timeZone)

/**
 * Returns what a receipt says as fields of an expense, without those that couldn't be read. A date without a time is set to noon in the
 * time zone of the business, which is the same day in all time zones of a country.
 */
export function receiptFields({ name, code, date, grandTotal: value }: ReceiptAnalysis): Pick<Expense, 'name' | 'date' | 'value'> {
  return {
    ...name && { name: [name, code].filter(Boolean).join(' ') },
    ...date && { date: (date.length === 10 ? noonOf(date) : new Date(date)).toISOString() },
    ...value !== undefined && { value },
  }
}
