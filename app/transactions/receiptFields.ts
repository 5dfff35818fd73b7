import type { Expense, ReceiptAnalysis } from '../../model/transactions'

/**
 * Returns what a receipt says as fields of an expense, without those that couldn't be read. A date without a time is set to noon, which is
 * the same day in all time zones of a country.
 */
export function receiptFields({ name, code, date, grandTotal: value }: ReceiptAnalysis): Pick<Expense, 'name' | 'date' | 'value'> {
  return {
    ...name && { name: [name, code].filter(Boolean).join(' ') },
    ...date && { date: new Date(date.length === 10 ? `${date}T12:00` : date).toISOString() },
    ...value !== undefined && { value },
  }
}
