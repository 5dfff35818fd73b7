import type { Expense, ReceiptAnalysis } from '../../model/transactions'

/** What a receipt says about an expense; what could not be read is missing. Its day has no time: noon is that day all over a country. */
export function receiptFields({ name, code, date, grandTotal: value }: ReceiptAnalysis): Pick<Expense, 'name' | 'date' | 'value'> {
  return {
    ...name && { name: [name, code].filter(Boolean).join(' ') },
    ...date && { date: new Date(date.length === 10 ? `${date}T12:00` : date).toISOString() },
    ...value !== undefined && { value },
  }
}
