import { monthOf } from '../../model/dates/monthOf'
import { roundMoney } from '../../model/money'
import type { ReceiptAnalysis } from '../../model/transactions'

/** A line of a receipt with the height of its letters. */
export interface ReceiptRow { text: string, size: number }

/** Finds amounts such as 1,286.40 and 1 286,40, and 1286 40 if the decimal point was too faint to be read, but no percentages. */
const amounts = /(?<![\d.,])(\d{1,3}(?:[ ,.]\d{3})+|\d+) ?[., ] ?(\d{2})(?![\d%]| ?%)/g
const amountIn = (text: string) => {
  const [, whole, cents] = [...text.matchAll(amounts)].at(-1) ?? []
  return whole ? Number(`${whole.replace(/\D/g, '')}.${cents}`) : undefined
}

const isTotal = /\b(total|montant [dà]|amount due|importe)\b/i
const isPart = /\b(sub|sous|before|avant|antes|tax(es)?|tva|tps|tvq|gst|hst|pst|qst|iva|items?|articles|savings|saved|points|tender(?:ed)?|rabais|discount|descuento)\b|sub-?total/i
const isTip = /\b(tip|gratuity|pourboire|propina)\b/i
const isHead = /^\W*(invoice|receipt|sales receipt|facture|re[cç]u|factura|recibo|ticket|welcome|bienvenue|bienvenidos?)\W*$/i

function totalOf(rows: ReceiptRow[]) {
  const totals = rows.flatMap(({ text }, i) => {
    if (!isTotal.test(text) || isPart.test(text)) return []
    // The amount may be alone in the next line.
    const next = rows[i + 1]?.text ?? ''
    return amountIn(text) ?? (/[a-z]{2}/i.test(next) ? undefined : amountIn(next)) ?? []
  })
  if (!totals.length) return undefined
  const total = Math.max(...totals)
  // A tip is often added below the total. If the receipt also has the sum of both, that is the amount paid.
  const tip = rows.filter(({ text }) => isTip.test(text)).map(({ text }) => amountIn(text)).find(Boolean)
  const paid = roundMoney(total + (tip ?? 0))
  return rows.some(({ text }) => amountIn(text) === paid) ? paid : total
}

interface Reader { today: Date, /** Whether 03/04 is the 4th of March. */ monthFirst: boolean }

function dateOf(text: string, { today, monthFirst }: Reader) {
  const dates: [year: string, month: string | number, day: string][] = []
  for (const [, year, month, day] of text.matchAll(/\b(20\d\d)[-/.](\d\d?)[-/.](\d\d?)\b/g)) dates.push([year, month, day])
  for (const [, one, other, year] of text.matchAll(/(?<![\d/.-])(\d\d?)[-/.](\d\d?)[-/.]((?:20)?\d\d)(?![\d/.-])/g)) {
    const isMonthFirst = Number(other) > 12 || (monthFirst && Number(one) <= 12)
    dates.push(isMonthFirst ? [year, one, other] : [year, other, one])
    // The year comes first on receipts in Québec: 26/10/14
    if (one.length + year.length === 4) dates.push([one, other, year])
  }
  for (const [, name, day, year] of text.matchAll(/\b(\p{L}{3,})\.? (\d\d?)(?:st|nd|rd|th)?,? (20\d\d)\b/giu)) dates.push([year, monthOf(name), day])
  for (const [, day, name, year] of text.matchAll(/\b(\d\d?)(?: de)? (\p{L}{3,})\.?(?: de)?,? (20\d\d)\b/giu)) dates.push([year, monthOf(name), day])
  return dates.map(([year, month, day]) => `${year.padStart(4, '20')}-${String(month).padStart(2, '0')}-${day.padStart(2, '0')}`).filter((date) => {
    const time = Date.parse(date)
    // Dates in the future or more than ten years ago are reading errors.
    return new Date(time || 0).toISOString().startsWith(date) && time < +today + 864e5 && time > +today - 3650 * 864e5
  }).sort().at(-1)
}

/** Returns the size of the letters in a row. Rows with "y", "Q" or brackets reach below the line, the others are a fifth lower. */
const letterSize = ({ text, size }: ReceiptRow) => (/[gjpqyçQ,;()]/.test(text) ? size : size * 1.25)

/** Returns the name of the store, the date and the total of a receipt, as far as they can be found. */
export function readRows(rows: ReceiptRow[], reader: Reader): ReceiptAnalysis {
  const grandTotal = totalOf(rows)
  const date = rows.map(({ text }) => dateOf(text, reader)).find(Boolean)
  // The name of the store is in the largest letters above the first date or amount.
  const end = rows.findIndex(({ text }) => dateOf(text, reader) || amountIn(text) !== undefined)
  const head = rows.slice(0, end < 0 ? 0 : end).filter(({ text }) => (text.match(/\p{L}/gu)?.length ?? 0) > text.length / 2 && !isHead.test(text))
  const largest = Math.max(...head.map(letterSize))
  const name = head.find((row) => letterSize(row) > largest * 0.8)?.text.slice(0, 256)
  return { ...name && { name }, ...date && { date }, ...grandTotal && { grandTotal } }
}
