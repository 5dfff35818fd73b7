import * as v from 'valibot'
import { toAmount, toCents } from '../../model/cents'
import { clockDate, type DateLike } from '../../model/dates/dates'
import { formatDate } from '../../model/dates/dateText'
import type { Project } from '../../model/documents/project'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import type { Mileage } from '../../model/mileages'
import { roundMoney } from '../../model/money'
import { flag, list, optionalNumber, text } from '../../model/record'
import type { WorkLog } from '../../model/timesheet'
import { billedAmount, type Expense } from '../../model/transactions'
import { businessZone } from '../business/businessZone'
import { billedRate } from '../business/laborRate'
import { allOf, identifier, sql } from '../core/database'
import type { Server } from '../core/server'
import { seenIn } from '../core/rights'
import type { MemberContext } from '../core/route'
import { translate } from '../core/texts'
import { ratesOf } from '../documents/lineStore'
import { isUnbilled } from '../documents/work'

const ids = list(v.number())
const name = text(128)

/** What the invoice maker sends about hours, expenses and mileages. `singleEntryExpensesName` merges all expenses into one line. */
export const entriesOptions = v.object({
  excludeInvoiced: flag,
  includeWorkLogs: flag, selectedWorkLogIds: ids, singleEntryWorkLogsName: name, hideHourlyRate: flag, hourlyRate: optionalNumber,
  includeExpenses: flag, selectedExpenseIds: ids, singleEntryExpensesName: name,
  includeMileages: flag, selectedMileageIds: ids, singleEntryMileagesName: name,
})
type EntriesOptions = v.InferOutput<typeof entriesOptions>
const chosenEntries = (options: EntriesOptions) => ({
  worklog: (options.includeWorkLogs && options.selectedWorkLogIds) || [],
  expense: (options.includeExpenses && options.selectedExpenseIds) || [],
  mileage: (options.includeMileages && options.selectedMileageIds) || [],
})
/** Tells whether any hours, expenses or mileages were chosen. */
export const hasEntries = (options: EntriesOptions) => Object.values(chosenEntries(options)).some(({ length }) => length)

const rights = { worklog: 'timesheet', expense: 'expenses', mileage: 'mileages' } as const
const counted = {
  worklog: { where: sql`endDate is not null`, order: sql`startDate, id` }, expense: { where: sql`validated`, order: sql`date, id` },
  mileage: { where: sql`distance`, order: sql`date, id` },
}

/**
 * Converts the chosen hours, expenses and mileages to lines of this invoice. With `excludeInvoiced`, skips those that an invoice already
 * bills. This can be the same invoice: a job that was made from an invoice has the hours of that invoice.
 */
export function billEntries(server: Server, ctx: MemberContext, options: EntriesOptions, invoice: Project): ShoppingItem[] {
  const { db, items, clients, documents } = server
  const { caller, language } = ctx
  const { tax } = invoice
  const timeZone = businessZone(db, caller.workspace)
  const chosen = chosenEntries(options)
  const dayOf = (date?: DateLike | null) => (date ? formatDate(clockDate(date, timeZone), 'MMM dd, yyyy', language) : '')

  function taken<Entry>(table: keyof typeof rights) {
    const { where, order } = counted[table]
    const rows = db.all<{ id: number, data: string }>(sql`select id, data from ${identifier(table)}
      where ${seenIn(caller, rights[table])} and id in (select value from json_each(${chosen[table]})) and ${where}
      and ${allOf(options.excludeInvoiced && isUnbilled(table))} order by ${order}`)
    return rows.map(({ id, data }) => ({ ...JSON.parse(data) as Entry, entries: [`${table} ${id}`] }))
  }

  const piece = (customName: string, customPrice: number): ShoppingItem => ({ customName, customQuantity: 1, customPrice })
  /** Returns the amount of a line, 0 if it has no price. */
  const amountOf = ({ customPrice, customQuantity }: ShoppingItem) => toAmount(toCents((customPrice || 0) * customQuantity!))
  function merged(lines: ShoppingItem[], name?: string | null) {
    if (!name || !lines.length) return lines
    const sum = roundMoney(lines.reduce((before, line) => before + amountOf(line), 0))
    return [{ ...piece(name, sum), entries: lines.flatMap(({ entries }) => entries ?? []) }]
  }

  const logs = taken<WorkLog>('worklog')
  const services = items.labels(caller.workspace, logs.map(({ productMappingId }) => productMappingId))
  const rateOf = billedRate(db, caller.workspace, options.hourlyRate)
  /** Returns where the work was done, unless the invoice is for this property. */
  function addressOf({ propertyId, projectId }: WorkLog) {
    const property = propertyId ?? documents.get(projectId)?.propertyId
    return property === invoice.propertyId ? undefined : clients.get(property)?.addressLine1
  }
  const hours = logs.map((log): ShoppingItem => {
    const quantity = log.durationSec! / 3600
    const line = {
      customName: services.get(log.productMappingId!) ?? translate(language, 'labor'), customQuantity: quantity, customPrice: rateOf(log.serviceRate),
      description: [dayOf(log.startDate), addressOf(log), log.comment].filter(Boolean).join(' - '), entries: log.entries,
    }
    return options.hideHourlyRate
      ? { ...line, customQuantity: 1, customPrice: amountOf(line) }
      : { ...line, inputQuantity: quantity, unitCategory: 'time', unit: 'h', isClocked: true }
  })
  const expenses = taken<Expense>('expense').map((expense) => ({
    ...piece(expense.name || dayOf(expense.date), expense.value ? billedAmount(expense, tax) : expense.value!),
    description: expense.description, entries: expense.entries,
  }))
  const mileages = taken<Mileage>('mileage').map((mileage): ShoppingItem => ({
    customName: mileage.name || translate(language, 'mileage'), customPrice: mileage.rate ?? 0,
    description: [!mileage.name && dayOf(mileage.date), mileage.description].filter(Boolean).join(' - '),
    customQuantity: mileage.distance!, inputQuantity: mileage.distance, unitCategory: 'length', unit: mileage.distanceUnit,
    entries: mileage.entries,
  }))
  // The markup and discount of the invoice are only for its jobs.
  const ownTax = tax?.markup || tax?.discount ? { tax: { markup: 0, discount: 0, details: ratesOf(tax) } } : {}
  return [
    ...merged(hours, options.singleEntryWorkLogsName), ...merged(expenses, options.singleEntryExpensesName),
    ...merged(mileages, options.singleEntryMileagesName),
  ].map((line) => ({ ...line, ...ownTax }))
}

/**
 * Adds lines to an invoice behind its lines outside all sections, or at the end if there are none. So the lines are stored in the order in
 * which they are shown, and the last one gets the rounding difference of a markup.
 */
export function addOutsideSections({ documents: { lines } }: Server, invoice: number, added: ShoppingItem[]) {
  const all = lines.of(invoice)
  const section = all.findIndex(({ elementId }) => elementId)
  const start = section > 0 ? all[section].order : lines.end(invoice)
  lines.shift(invoice, start, { by: added.length })
  for (const [index, line] of added.entries()) lines.add(invoice, line, start + index, line.entries)
}
