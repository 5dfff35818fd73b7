import { isVisible } from '../../model/accessRights'
import { toAmount, toCents } from '../../model/cents'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { roundMoney } from '../../model/money'
import type { ReportKind, ReportLine } from '../../model/reports/reports'
import { billedAmount, type Expense } from '../../model/transactions'
import { billedRate } from '../business/laborRate'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { batchesOf } from '../core/batches'
import type { MemberContext } from '../core/route'
import { isUnbilled } from '../documents/work'
import { startOf } from '../documents/newDocument'
import { markOverdue } from '../documents/overdue'
import { statusText } from './fileOf'
import { reportLines } from './lines'
import { reportFilter } from './period'

const { Overdue, Paid } = ProjectStatus
/** Kinds of lines in the detailed report. */
export type LineKind = 'income' | 'expense' | 'invoice' | 'worklog' | 'mileage'
export const reportKinds: ReportKind[] = ['detailed', 'estimate', 'client', 'income', 'expense', 'timesheet', 'mileage']

export const sum = <T>(items: T[], amount: (item: T) => number | null | undefined) =>
  toAmount(items.reduce((total, item) => total + toCents(amount(item)), 0))

/** Returns the open amount of an invoice. It is below 0 for an invoice that gives money back, but not for one that was overpaid. */
export const leftOf = (total: number, paid: number) => Math.max(Math.min(total, 0), roundMoney(total - paid))

interface LineOptions {
  /** Also includes drafts and transactions that nobody has validated. */
  isWhole?: boolean
  /** Limits the detailed report to these kinds of lines. */
  only?: LineKind[]
}

/** Groups lines by client, and returns a function that finds those of one client. */
function byClient<T extends { clientId?: number | null }>(all: T[]) {
  const lists = new Map<unknown, T[]>()
  for (const line of all) {
    const list = lists.get(line.clientId)
    if (list) list.push(line)
    else lists.set(line.clientId, [line])
  }
  return (id: number) => lists.get(id) ?? []
}

/** Returns functions that make the lines of each kind of report, for the screen and for files. */
export function reportKindsOf(server: Server) {
  const { db } = server

  const isOpen = ({ status }: ReportLine) => status !== String(Paid)
  const isLate = ({ status }: ReportLine) => status === String(Overdue)
  /** Returns all invoices that are not paid, with their open amounts. */
  function openOf(lines: ReportLine[]) {
    const paid = new Map(db.all<{ id: number, paid: number | null }>(sql`
      select id, data ->> 'paidAmount' as paid from project where id in (select value from json_each(${lines.map(({ id }) => id)}))`)
      .map((row) => [row.id, row.paid ?? 0]))
    return lines.filter(isOpen).map((line) => ({ line, open: leftOf(line.afterTaxAmount ?? 0, paid.get(line.id)!) }))
  }

  /** Returns one line for each client with invoices, hours or expenses in the period. */
  async function clientLines({ caller }: MemberContext, lines: ReturnType<typeof reportLines>): Promise<ReportLine[]> {
    const [invoices, hours, expenses] = [await lines.documents(ProjectType.Invoice), await lines.worklogs(), await lines.expenses()]
    const open = openOf(invoices)
    const clients = new Map([...invoices, ...hours, ...expenses]
      .filter(({ clientId }) => clientId).map(({ clientId, clientName }) => [clientId!, clientName]))
    const { tax } = startOf(server, caller)
    const unbilledHours = new Set(db.all<{ id: number }>(sql`
      select id from worklog where ${isUnbilled('worklog')} and id in (select value from json_each(${hours.map(({ id }) => id)}))`).map(({ id }) => id))
    /** The prices that an invoice would ask for expenses that are not billed yet, by the ids of the expenses. */
    const unbilledExpenses = new Map<number, number>()
    for await (const some of batchesOf(expenses)) {
      const unbilled = db.all<{ id: number, data: string }>(sql`
        select id, data from expense where ${isUnbilled('expense')} and id in (select value from json_each(${some.map(({ id }) => id)}))`)
      for (const { id, data } of unbilled) unbilledExpenses.set(id, billedAmount(JSON.parse(data) as Expense, tax))
    }
    const [invoicesOf, hoursOf, expensesOf] = [byClient(invoices), byClient(hours), byClient(expenses)]
    const rateOf = billedRate(db, caller.workspace)
    const billable = (all: ReportLine[]) =>
      sum(all, ({ durationSec, serviceRateAmount }) => (durationSec ?? 0) / 3600 * rateOf(serviceRateAmount))
    const askedOf = byClient(open.map(({ line, open }) => ({ ...line, open })))
    return [...clients].sort(([, one], [, other]) => (one ?? '').localeCompare(other ?? '')).map(([id, clientName]) => {
      const asked = (late: boolean) => sum(askedOf(id).filter((line) => isLate(line) === late), ({ open }) => open)
      const totalInvoiced = sum(invoicesOf(id), ({ afterTaxAmount }) => afterTaxAmount)
      const [totalPending, totalOverdue] = [asked(false), asked(true)]
      const totalService = sum(hoursOf(id), ({ serviceRateTotalAmount }) => serviceRateTotalAmount)
      const totalExpense = sum(expensesOf(id), ({ amount }) => amount)
      return {
        id, clientId: id, clientName,
        ...isVisible(caller.rights.invoices)
          && { totalInvoiced, totalPending, totalOverdue, totalPaid: roundMoney(totalInvoiced - totalPending - totalOverdue) },
        totalService, totalExpense, totalServiceExpense: roundMoney(totalService + totalExpense),
        toInvoice: roundMoney(billable(hoursOf(id).filter(({ id }) => unbilledHours.has(id)))
          + sum(expensesOf(id), ({ id }) => unbilledExpenses.get(id))),
      }
    })
  }

  /** Returns all kinds of lines in one list, or only those in `only`, the oldest first. */
  async function detailedLines(lines: ReturnType<typeof reportLines>, only?: LineKind[]) {
    const parts: Record<LineKind, [read: () => Promise<ReportLine[]>, shown: (line: ReportLine) => ReportLine]> = {
      income: [lines.incomes, ({ amount, type, ...line }) => ({ operationType: type, operationAmount: amount, ...line })],
      expense: [lines.expenses, ({ amount, taxes, beforeTaxAmount: _, type, ...line }) =>
        ({ operationType: type, expenseAmount: amount, expenseTaxes: taxes, ...line })],
      invoice: [() => lines.documents(ProjectType.Invoice), ({ markupAmount: _, discountAmount: __, ...line }) => line],
      worklog: [lines.worklogs, (line) => line],
      mileage: [lines.mileages, ({ amount: _, rate: __, ...line }) => line],
    }
    const found: ReportLine[] = []
    for (const type of only ?? Object.keys(parts) as LineKind[]) {
      const [read, shown] = parts[type]
      for await (const some of batchesOf(await read())) found.push(...some.map((line) => ({ type, ...shown(line) })))
    }
    // An invoice shows the fees and tips of its payments. The payments only show them if the list doesn't have that invoice.
    const invoices = new Set(found.flatMap(({ type, id }) => (type === 'invoice' ? [id] : [])))
    return found.map((line) => (line.type === 'income' && invoices.has(line.projectId!) ? { ...line, feeAmount: undefined, tipAmount: undefined } : line))
      .sort((one, other) => ((one.date ?? '') < (other.date ?? '') ? -1 : 1))
  }

  function linesOf(ctx: MemberContext, kind: ReportKind, { isWhole, only }: LineOptions = {}): Promise<ReportLine[]> {
    if (kind === 'client' || kind === 'detailed') markOverdue(server, ctx.caller.workspace)
    const lines = reportLines(server, ctx, reportFilter(db, ctx), isWhole)
    const inWords = (all: ReportLine[]) =>
      all.map((line) => (line.status ? { ...line, status: statusText(line.status, ctx.language) } : line))
    switch (kind) {
      case 'detailed': return detailedLines(lines, only).then(inWords)
      case 'estimate': return lines.documents(ProjectType.Estimate).then((all) => inWords(all).map((line) => ({ type: 'estimate', ...line })))
      case 'client': return clientLines(ctx, lines)
      case 'income': return lines.incomes()
      case 'expense': return lines.expenses()
      case 'timesheet': return lines.worklogs()
      case 'mileage': return lines.mileages()
    }
  }

  return { openOf, isLate, linesOf }
}
