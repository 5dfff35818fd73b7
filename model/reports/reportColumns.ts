/*
 * Turns the lines of a report into columns, each with a heading, a function that reads its cell
 * and, where it makes sense, a sum. The kind of report picks a fixed list of short tuples, which
 * `plain` expands. Columns for taxes and categories are derived from the lines themselves, so two
 * reports of the same kind can differ in width. Sums are calculated while the columns are built:
 * after a change of the lines, the columns have to be built again.
 */
import { toAmount, toCents } from '../cents'
import { inUnit, type DistanceUnit } from '../mileages'
import type { ReportKind, ReportLine } from './reports'

/** Format of a cell. From 24 hours on, `duration` shows days, `hours` doesn't. */
export type CellKind = 'text' | 'date' | 'money' | 'duration' | 'hours' | 'distance'

export interface Column {
  /** The key of the heading, or the name of a category or tax. */
  title: { key: string } | { text: string }
  /** The field that the column shows. The name also decides what a click on a cell opens. */
  name: string
  kind: CellKind
  /**
   * Returns the raw value; a distance stays in the unit of its line, though the sum is converted.
   */
  value: (line: ReportLine) => string | number | null | undefined
  /** The sum of all lines that have a value. */
  total?: number
}

type Field = keyof ReportLine
/** A column: the number in the key of its heading, its field, its format. */
type PlainColumn = [number | string, Field, CellKind?]

/**
 * Types that are missing here are taken for payment methods: `wordOf` turns "cash" into
 * PAYMENT.TYPE.CASH.
 */
const kinds: Record<string, string> = {
  income: 'REPORTS.INCOME', expense: 'REPORTS.EXPENSE', invoice: 'MENU.INVOICE', worklog: 'REPORTS.TIMESHEET', mileage: 'REPORTS.MILEAGE',
  estimate: 'MENU.ESTIMATE',
}
/** Returns the text key for a code in a cell: the type of a record or of a payment. */
export const wordOf = (column: string, value: unknown) =>
  (value && (column === 'type' || column === 'operationType') ? kinds[String(value)] ?? `PAYMENT.TYPE.${String(value).toUpperCase()}` : undefined)

/**
 * Zero counts as a value, so a plain truth test wouldn't do.
 */
const isSet = (value: unknown): value is number => value !== null && value !== undefined
/**
 * Returns undefined rather than 0 if no line has a value, which tells an empty column from one
 * that adds up to zero. Money is added in cents, so that 0.1 + 0.2 gives 0.3; seconds and
 * distances are added as they are.
 */
function sum(values: (number | null | undefined)[], isMoney = true) {
  const present = values.filter(isSet)
  if (!present.length) return undefined
  const total = present.reduce((total, value) => total + (isMoney ? toCents(value) : value), 0)
  return isMoney ? toAmount(total) : total
}
/**
 * Names come in the order of their first appearance, each once.
 */
const keysOf = (lines: ReportLine[], field: 'taxes' | 'expenseTaxes') => [...new Set(lines.flatMap((line) => Object.keys(line[field] ?? {})))]
const taxTitle = (name: string) => (name ? { text: name } : { key: 'ITEMS.TAX' })
/**
 * Compares character codes, not letters of a language: the order is the same on every machine,
 * with capitals before small letters.
 */
const byCode = (one: string, other: string) => (one < other ? -1 : Number(one > other))

/** Returns the columns of a report with their sums, for the screen and for the file. Distances are added up in the reader's unit. */
export function reportColumns(kind: ReportKind, lines: ReportLine[], unit: DistanceUnit): Column[] {
  // Incomes and expenses share one set of headings, so a number must mean the same in both.
  const prefix = { detailed: 'DR', client: 'CR', income: 'ER', expense: 'ER', timesheet: 'TR', mileage: 'MR', estimate: 'ESR' }[kind]
  // `counts` limits only the sum; `value` still answers for every line.
  const money = (title: Column['title'], name: string, value: (line: ReportLine) => number | null | undefined, counts = (_: ReportLine) => true): Column =>
    ({ title, name, kind: 'money', value, total: sum(lines.filter(counts).map(value)) })
  // Text and dates have no entry in `total`, which the cast hides from the compiler; hence the
  // optional call below. Both time formats add up `durationSec`, whatever field the tuple names. A
  // distance without a unit is taken to be in the reader's unit already.
  function plain([number, name, cell = 'text']: PlainColumn): Column {
    const value = (line: ReportLine) => line[name] as string | number | null
    const total = {
      money: () => sum(lines.map((line) => line[name] as number)),
      duration: () => sum(lines.map((line) => line.durationSec), false),
      hours: () => sum(lines.map((line) => line.durationSec), false),
      distance: () =>
        sum(lines.map((line) => (isSet(line.distance) ? inUnit(line.distance, line.distanceUnit ?? unit, unit) : null)), false),
    }[cell as 'money']
    // Adding up prices per hour or distance would give a meaningless number. A new field with a
    // rate has to be listed here, or it gets a sum.
    const isRate = ['rateAmount', 'serviceRateAmount', 'rate'].includes(name)
    return { title: { key: `${prefix}.${number}` }, name, kind: cell, value, total: isRate ? undefined : total?.() }
  }
  const all = (...columns: PlainColumn[]) => columns.map(plain)
  // An empty full name falls back to the user name as well, not only a missing one.
  const user: Column['value'] = (line) => line.fullUserName || line.userName
  // Replaces just the reader of the cell, in a copy; the column keeps its field name.
  const withUser = (columns: Column[]) => columns.map((column) => (column.name === 'fullUserName' ? { ...column, value: user } : column))
  // Names are sorted unless the caller passes its own list. A line without the tax gives undefined
  // and is left out of the sum.
  const taxes = (field: 'taxes' | 'expenseTaxes', names = keysOf(lines, field).sort(byCode)) =>
    names.map((name) => money(taxTitle(name), name, (line) => line[field]?.[name]))

  /** Returns a column for all incomes or expenses, and one for each category. */
  function categories(type: 'income' | 'expense', key: string, field: 'operationAmount' | 'expenseAmount') {
    const isOf = (line: ReportLine) => line.type === type
    // Lines without a category get no column of their own but stay in the first sum, so the
    // categories can add up to less than it.
    const names = [...new Set(lines.filter(isOf).map(({ category }) => category))].filter((name): name is string => !!name).sort(byCode)
    return [
      money({ key }, field, (line) => line[field], isOf),
      ...names.map((name) => money({ text: name }, name, (line) => (isOf(line) && line.category === name ? line[field] : null))),
    ]
  }

  // A new kind needs a prefix above and a case here. Columns appear in the order of the lists; the
  // numbers only select headings.
  switch (kind) {
    // Passing the names explicitly skips the sorting, so taxes of expenses keep the order in which
    // the lines bring them.
    case 'detailed': return withUser([
      ...all([1, 'date', 'date'], [2, 'type'], [3, 'status'], [4, 'accountName'], [5, 'name'], [6, 'clientName'], [7, 'projectName'],
        [8, 'fullUserName'], [9, 'operationType']),
      ...categories('income', 'DR.10', 'operationAmount'), ...categories('expense', 'DR.11', 'expenseAmount'),
      ...taxes('expenseTaxes', keysOf(lines, 'expenseTaxes')),
      ...all([13, 'rateAmount', 'money'], [14, 'serviceRateAmount', 'money'], [15, 'durationSec', 'duration'], [16, 'rateTotalAmount', 'money'],
        [17, 'serviceRateTotalAmount', 'money'], [18, 'distance', 'distance'], [19, 'beforeTaxAmount', 'money']),
      ...taxes('taxes'), ...all([21, 'tipAmount', 'money'], [22, 'feeAmount', 'money'], [23, 'afterTaxAmount', 'money']),
    ])
    case 'estimate': return withUser([
      ...all([1, 'date', 'date'], [2, 'type'], [3, 'status'], [4, 'name'], [5, 'clientName'], [6, 'projectName'], [7, 'fullUserName'],
        [8, 'markupAmount', 'money'], [9, 'discountAmount', 'money'], [10, 'beforeTaxAmount', 'money']),
      ...taxes('taxes'), ...all([12, 'tipAmount', 'money'], [13, 'feeAmount', 'money'], [14, 'afterTaxAmount', 'money']),
    ])
    case 'client': return all([1, 'clientName'], [2, 'totalPending', 'money'], [3, 'totalPaid', 'money'], [4, 'totalOverdue', 'money'],
      [5, 'totalInvoiced', 'money'], [6, 'totalService', 'money'], [7, 'totalExpense', 'money'], [8, 'totalServiceExpense', 'money'],
      [9, 'toInvoice', 'money'])
    // The amount before taxes is shown only next to at least one tax: an amount of 5 alone gives
    // one sum, while 4 plus 1 GST gives three.
    case 'expense': {
      const own = taxes('taxes')
      return [
        ...all([1, 'date', 'date'], [2, 'accountName'], [3, 'userName'], [4, 'name'], [5, 'category'], [6, 'clientName'], [7, 'projectName'], [8, 'type']),
        ...own.length ? [...all([9, 'beforeTaxAmount', 'money']), ...own] : [], ...all([12, 'amount', 'money'], [13, 'description']),
      ]
    }
    case 'income': return all([1, 'date', 'date'], [2, 'accountName'], [3, 'userName'], [4, 'name'], [5, 'category'], [6, 'clientName'],
      [7, 'projectName'], [8, 'type'], [10, 'tipAmount', 'money'], [11, 'feeAmount', 'money'], [12, 'amount', 'money'], [13, 'description'])
    case 'mileage': return withUser(all([1, 'date', 'date'], [2, 'clientName'], [3, 'projectName'], [4, 'fullUserName'], [5, 'distance', 'distance'],
      [6, 'rate', 'money'], [7, 'amount', 'money']))
    case 'timesheet': return withUser(all([1, 'startDate', 'date'], [2, 'clientName'], [3, 'projectName'], [4, 'productMappingName'],
      [5, 'invoiceName'], [6, 'fullUserName'], [7, 'rateAmount', 'money'], [8, 'serviceRateAmount', 'money'], [9, 'durationSec', 'hours'],
      [10, 'rateTotalAmount', 'money'], [11, 'serviceRateTotalAmount', 'money']))
  }
}
